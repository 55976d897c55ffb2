// Stands in for the schema package of the kit, which would bring Node's types into the interface.
export interface AppConfig {
  [key: string]: unknown
}
