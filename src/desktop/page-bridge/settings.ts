/** What the main process gives to the script in each of its windows. */
export interface BridgeSettings {
  /** Proves to the main process that a message comes from this window's top page. */
  token: string
  origin: string
  development: boolean
}
