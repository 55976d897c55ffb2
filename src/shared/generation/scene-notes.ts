/**
 * Holds the instructions for a model that checks references against a prompt, and handles its
 * reply. `normalizeSceneNotes` reduces the reply to a bounded bullet list or null, and
 * `appendSceneNotes` puts that result under the header at the end of the prompt. Null passes
 * straight through the second step, so a reply with nothing to say leaves the prompt as it was.
 */
export const SCENE_NOTES_MAX_LINES = 10
export const SCENE_NOTES_MAX_CHARS = 1_200
export const SCENE_NOTES_HEADER =
  'Scene notes (from checking the references against the prompt; follow them):'

/**
 * The reply format is tied to `normalizeSceneNotes`: the word NONE is recognised there, and the
 * bullets are stripped and set anew. The limit of 8 lines asked for here is tighter than the 10
 * accepted there.
 */
export const SCENE_THINK_SYSTEM = `You check an image-generation request before it goes to the image model. You get the user's prompt and the reference images, numbered in the order the image model receives them: Ref 1 is the first image.

Image models copy everything they see in a reference, including the passing state of the moment it was taken: wet hair, motion blur, hard studio light. Your notes tell the image model what to take from each reference and what to leave out, so that the new picture reads as one real moment.

Look for:
1. Temporary state that contradicts the new scene: motion, weather, dirt, steam, smoke.
2. Light that will not match. Say how the subject must be relit: direction, warmth and hardness of the key light, rim light, cast shadows and contact shadows.
3. Subjects from different references that must join: their scale, camera height and perspective, contact points, reflections, and matching grain, sharpness and depth of field.
4. Scene state that the prompt implies but does not say, such as wet ground in the rain or breath in the cold.

Rules:
- The user's intent wins over realism. Never fix a surreal request.
- Never invent a problem. Write a line only when it changes the picture; a reference with nothing to correct gets no line.
- Do not restate the prompt, do not describe the subjects, and add no style, mood or composition.
- Leave references that carry their own instructions alone: a style sheet, a logo, a character sheet.
- Write in the language of the user's prompt.
- If there is nothing worth saying, answer exactly: NONE

Answer with plain lines only, at most 8, each starting with "- ":
- Scene: <state and light decisions for the whole picture>
- Ref 1: take <what>; leave out <what>; relight <how>
- Ref 2: ...`

/** A model's reply as at most ten bullet lines, or null when it had nothing to say. */
export function normalizeSceneNotes(reply: string | null | undefined): string | null {
  const lines = (reply ?? '')
    .replaceAll(/```[a-z]*/g, '')
    .split(/\r?\n/)
    .map((line) => line.trim().replace(/^[-*•]\s*/, ''))
    .filter((line) => line && !/^scene notes:?$/i.test(line))
  // "None" counts as no notes only when it is the sole line left; "- NONE." qualifies too, since
  // its bullet is already gone.
  if (lines.length === 0 || (lines.length === 1 && /^none\.?$/i.test(lines[0] ?? ''))) return null
  const kept: string[] = []
  let length = 0
  for (const line of lines.slice(0, SCENE_NOTES_MAX_LINES)) {
    const note = `- ${line}`
    // Stops at the first note that doesn't fit instead of cutting it or trying shorter ones later.
    // With lines of 300 characters, three notes bring `length` to 909, and a fourth of 302 would
    // make 1,211, so three stay.
    if (length + note.length > SCENE_NOTES_MAX_CHARS) break
    kept.push(note)
    // The extra 1 is for the line break that `join` adds.
    length += note.length + 1
  }
  // Nothing is kept when the very first note is already over the limit.
  return kept.length > 0 ? kept.join('\n') : null
}

export function appendSceneNotes(prompt: string, notes: string | null | undefined): string {
  return notes ? `${prompt}\n\n${SCENE_NOTES_HEADER}\n${notes}` : prompt
}
