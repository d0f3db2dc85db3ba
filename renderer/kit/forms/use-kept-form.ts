import { useState } from 'react'

/** What stands in forms that were left without a word, by form. It lasts as long as the page. */
const kept = new Map<string, unknown>()

interface KeptForm<Form> {
  form: Form
  change(fields: Partial<Form>): void
  /** What is there to change, once it has been read. Words typed earlier stay. */
  fill(form: Form): void
  /** It was saved or cancelled: the next one begins anew. */
  drop(): void
}

/** The state of a form that is still filled in when it opens again after Escape or a click beside it. */
export function useKeptForm<Form>(key: string, fresh: () => Form): KeptForm<Form> {
  const [form, setForm] = useState(() => (kept.has(key) ? (kept.get(key) as Form) : fresh()))
  return {
    form,
    change(fields) {
      const now = kept.has(key) ? (kept.get(key) as Form) : form
      const next = { ...now, ...fields }
      kept.set(key, next)
      setForm(next)
    },
    fill(read) {
      if (!kept.has(key)) setForm(read)
    },
    drop: () => void kept.delete(key),
  }
}
