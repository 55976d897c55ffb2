/** The active account's balance. `maxUsd` is where the balance ring is full. */
export type CreditsResult =
  | { ok: true; kind: 'disconnected' }
  | { ok: true; kind: 'balance'; usd: number; maxUsd: number }
