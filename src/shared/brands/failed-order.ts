/** An order on a brand that came to nothing: "Try again" gives the same one once more, whatever was typed since. */
export type FailedOrder =
  /** Pictures that stayed as they were, each with the model that it was to be drawn with. */
  | { kind: 'redo'; images: { id: string; modelId: string }[] }
  | { kind: 'packshots'; patternIds: string[] }
  | { kind: 'logos'; request: string | null }
