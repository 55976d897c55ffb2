import { failureOf } from '#main/media/failure.ts'

/** What a model answered as JSON. Fails with the sentence that the user reads. */
export function parseJsonAnswer(content: string): unknown {
  try {
    return JSON.parse(content)
  } catch (error) {
    // As a syntax error it would be reported as a mistake of the studio.
    throw new Error(failureOf(error).error, { cause: error })
  }
}
