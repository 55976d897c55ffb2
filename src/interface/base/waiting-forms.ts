import { reactive } from 'vue'

/**
 * Forms of one kind, by what each is for. What somebody puts into one waits as long as the window is open, whichever
 * page it shows. Whoever has sent the form, or doesn't want it any more, drops it.
 */
export function createWaitingForms<Form extends object>() {
  const forms = new Map<string, { form: Form; untouched: string }>()

  /** Whether it was changed and left. */
  function waits(subject: string): boolean {
    const known = forms.get(subject)
    return known !== undefined && JSON.stringify(known.form) !== known.untouched
  }

  return {
    waits,
    /** As it was left, else as it begins. */
    open(subject: string, begin: () => Form): Form {
      const known = forms.get(subject)
      if (known && waits(subject)) return known.form
      const form = reactive(begin()) as Form
      forms.set(subject, { form, untouched: JSON.stringify(form) })
      return form
    },
    drop: (subject: string): void => void forms.delete(subject),
  }
}
