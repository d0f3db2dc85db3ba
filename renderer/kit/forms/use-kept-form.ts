import { useState } from 'react'

/** What was typed into forms that were left without a word, by form. It lasts as long as the page. */
const kept = new Map<string, unknown>()

interface KeptForm<Form> {
  form: Form
  change(fields: Partial<Form>): void
  /** What is there to change, once it has been read. Words typed earlier stay. */
  fill(form: Form): void
  /** It was saved or cancelled: the next one begins anew. */
  drop(): void
}

/**
 * The state of a form that is still filled in when it opens again after Escape or a click beside it. The fields that the
 * user has not touched are as things stand then: saving must not take back what was changed elsewhere.
 */
export function useKeptForm<Form>(key: string, fresh: () => Form): KeptForm<Form> {
  const typed = () => kept.get(key) as Partial<Form> | undefined
  const withTyped = (form: Form) => form && { ...form, ...typed() }
  const [form, setForm] = useState(() => withTyped(fresh()))
  return {
    form,
    change(fields) {
      kept.set(key, { ...typed(), ...fields })
      setForm(withTyped)
    },
    fill: read => setForm(withTyped(read)),
    drop: () => void kept.delete(key),
  }
}
