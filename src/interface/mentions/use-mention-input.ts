import { nextTick, onMounted, type Ref, shallowRef, watch } from 'vue'
import { completeDeletion, guardMentionEdit, widenSelection } from './mention-edits.ts'
import type { MentionRange } from './mention-tokens.ts'
import { type MentionTextOptions, useMentionText } from './use-mention-text.ts'

export interface MentionInputOptions extends Pick<MentionTextOptions, 'text' | 'memory' | 'kinds'> {
  /** Gets what is typed before the field does. True keeps it from the field. */
  intercept: (inserted: string) => boolean
  /** An earlier or later state of the text is back, with this selection. */
  travelled: (selection: MentionRange) => void
  /** Scrolls the field. The browser does so only after edits of its own. */
  revealCaret: () => void
}

/** What the keyboard, the clipboard and an input method do to a text area whose mentions stay whole. */
export function useMentionInput(
  field: Readonly<Ref<HTMLTextAreaElement | null>>,
  { text: initialText, memory, kinds, intercept, travelled, revealCaret }: MentionInputOptions,
) {
  const selection = shallowRef<MentionRange>({ start: 0, end: 0 })
  const mentions = useMentionText({ text: initialText, memory, kinds, selection: () => selection.value })
  const { text, groups } = mentions

  // Only a changed value is written: writing moves the caret.
  const showText = () => field.value && field.value.value !== text.value && (field.value.value = text.value)
  onMounted(showText)
  watch(text, showText)

  function readSelection(): void {
    const { selectionStart: start = 0, selectionEnd: end = 0 } = field.value ?? {}
    if (start !== selection.value.start || end !== selection.value.end) selection.value = { start, end }
  }

  async function select({ start, end }: MentionRange): Promise<void> {
    await nextTick()
    field.value?.focus({ preventScroll: true })
    field.value?.setSelectionRange(start, end)
    readSelection()
    revealCaret()
  }

  function travel(step: 'undo' | 'redo'): void {
    readSelection()
    const selected = mentions[step]()
    if (!selected) return
    travelled(selected)
    void select(selected)
  }

  function takeText(step?: string): void {
    if (field.value) mentions.edit(field.value.value, step)
    readSelection()
  }

  /** Deleting a word or a line can leave half a mention behind. */
  function completeMentionDeletion(element: HTMLTextAreaElement): void {
    const start = element.selectionStart
    const deleted = { start, end: start + text.value.length - element.value.length }
    const whole = completeDeletion(deleted, groups.value)
    if (!whole) return
    element.value = text.value.slice(0, whole.start) + text.value.slice(whole.end)
    element.setSelectionRange(whole.start, whole.start)
  }

  const listeners = {
    beforeinput(event: InputEvent) {
      // The browser asks also where nothing can be typed.
      if (field.value?.readOnly) return event.preventDefault()
      readSelection()
      const { inputType } = event
      if (inputType === 'historyUndo' || inputType === 'historyRedo') {
        event.preventDefault()
        return travel(inputType === 'historyUndo' ? 'undo' : 'redo')
      }
      const inserted = event.isComposing ? null : insertedText(event)
      if (inserted === null) return
      if (intercept(inserted)) return event.preventDefault()
      const edit = guardMentionEdit(text.value, selection.value, inputType, inserted, groups.value)
      if (!edit) return
      event.preventDefault()
      field.value?.setRangeText(edit.inserted, edit.start, edit.end, 'end')
      takeText()
      void nextTick(revealCaret)
    },
    input(event: Event) {
      const inputType = event instanceof InputEvent ? event.inputType : ''
      if (field.value && /^delete.*(Word|Line)/.test(inputType)) completeMentionDeletion(field.value)
      takeText(/^(insertText|deleteContent)/.test(inputType) ? inputType : undefined)
    },
    /** The clipboard gets all that leaves the text. */
    cut() {
      readSelection()
      const { start, end } = widenSelection(selection.value, groups.value)
      field.value?.setSelectionRange(start, end)
    },
    compositionstart() {
      readSelection()
      mentions.startComposing()
    },
    compositionend: mentions.endComposing,
    keyup: readSelection,
    click: readSelection,
    selectionchange: readSelection,
  }

  return { mentions, selection, readSelection, select, travel, listeners }
}

/** Null for what the field should do by itself. */
function insertedText({ inputType, data, dataTransfer }: InputEvent): string | null {
  if (inputType.startsWith('delete')) return ''
  if (inputType === 'insertLineBreak' || inputType === 'insertParagraph') return '\n'
  if (inputType === 'insertText') return data
  if (inputType !== 'insertFromPaste') return null
  return (data ?? dataTransfer?.getData('text/plain') ?? '').replaceAll(/\r\n?/g, '\n') || null
}
