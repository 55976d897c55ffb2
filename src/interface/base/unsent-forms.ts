import { effectScope, type EffectScope, reactive, watch } from 'vue'
import { isRecord } from '#shared/records.ts'
import { unsentTable } from './unsent.ts'

/**
 * Forms of one kind, by what each is for. What somebody puts into one waits, whatever page or end of the window comes
 * between. Whoever has sent the form, or doesn't want it any more, drops it. `read` makes a form from what was stored of
 * it and how it begins; nothing in it may still count as being on its way.
 */
export function unsentForms<Form extends object>(
  place: string,
  read: (stored: Record<string, unknown>, begun: Form) => Form = fieldsLike,
) {
  const rows = unsentTable(place, (stored) =>
    // Earlier versions left an empty one behind when a form was sent.
    isRecord(stored) && Object.keys(stored).length > 0 ? stored : null,
  )
  const forms = new Map<string, { form: Form; untouched: string; following: EffectScope }>()

  /** Whether it was changed and left. */
  function waits(subject: string): boolean {
    return rows.get(subject) !== undefined
  }

  return {
    waits,
    /** As it was left, else as it begins. */
    open(subject: string, begin: () => Form): Form {
      const known = forms.get(subject)
      if (known && waits(subject)) return known.form
      known?.following.stop()
      const begun = begin()
      const stored = rows.get(subject)
      const form = reactive(stored ? read(stored, begun) : begun) as Form
      const untouched = JSON.stringify(begun)
      // It lasts longer than the component that asked for it first.
      const following = effectScope(true)
      following.run(() => watch(form, follow, { flush: 'sync' }))
      forms.set(subject, { form, untouched, following })
      return form

      function follow(): void {
        if (JSON.stringify(form) === untouched) rows.delete(subject)
        else rows.set(subject, form as Record<string, unknown>)
      }
    },
    drop(subject: string): void {
      forms.get(subject)?.following.stop()
      forms.delete(subject)
      rows.delete(subject)
    },
  }
}

/** Each field as it was stored, if it is still of the kind with which the form begins. */
export function fieldsLike<Form extends object>(stored: Record<string, unknown>, begun: Form): Form {
  const fields = Object.entries(begun).map(([name, value]) => {
    const isSameKind =
      typeof stored[name] === typeof value && Array.isArray(stored[name]) === Array.isArray(value)
    return [name, isSameKind ? stored[name] : value]
  })
  return Object.fromEntries(fields) as Form
}
