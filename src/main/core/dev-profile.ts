/** Separates the data of several development copies on one computer. */
export function devProfile(): string | null {
  const profile = (process.env['LUNET_DEV_PROFILE'] ?? '').trim().toUpperCase()
  return /^[A-Z0-9]{1,8}$/.test(profile) ? profile : null
}
