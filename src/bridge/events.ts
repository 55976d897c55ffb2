/**
 * What the main process tells the interface without being asked: each channel with the arguments that its
 * listeners receive.
 */
export interface EventPayloads {
  'generation:settled': [event: { id: string; status: string }]
  'generation:guard-tripped': [event: { source: string; reason: string; message: string; at: number }]
  'generation:external-started': [record: unknown]
}

export type EventChannel = keyof EventPayloads
export type EventPayload<C extends EventChannel> = EventPayloads[C]
