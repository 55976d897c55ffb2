import type { RequestMember } from './members.ts'

/** Registers a request channel. The event names the page that asks. */
export type Handle = (channel: string, listener: (event: unknown, ...sent: unknown[]) => unknown) => void

type Handler<Member> =
  Member extends RequestMember<infer _Args, infer Answer>
    ? (...sent: unknown[]) => Answer | Promise<Answer>
    : never

/** One handler for each request of a family. What the page sent arrives unchecked. */
export type Handlers<Members> = {
  [Name in keyof Members as Members[Name] extends { kind: 'request' } ? Name : never]: Handler<Members[Name]>
}

export function registerHandlers<Members extends Record<string, { channel: string }>>(
  handle: Handle,
  members: Members,
  handlers: Handlers<Members>,
): void {
  for (const [name, handler] of Object.entries<(...sent: unknown[]) => unknown>(handlers)) {
    const member = members[name]
    if (member) handle(member.channel, (_event, ...sent) => handler(...sent))
  }
}
