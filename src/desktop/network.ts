import { networkInterfaces } from 'node:os'

/** What an interface gives itself while nobody else is there. */
const SELF_MADE_ADDRESS = /^(169\.254\.|fe[89ab])/i

let online = hasOutsideAddress

/** For tests: their computer may have no network at all, and nobody pulls its plug. */
export function setOnlineCheck(check: () => boolean): void {
  online = check
}

/** Whether this computer has a network to reach anybody through. It says nothing about who answers there. */
export function isOnline(): boolean {
  return online()
}

function hasOutsideAddress(): boolean {
  const addresses = Object.values(networkInterfaces()).flatMap((list) => list ?? [])
  return addresses.some(({ internal, address }) => !internal && !SELF_MADE_ADDRESS.test(address))
}
