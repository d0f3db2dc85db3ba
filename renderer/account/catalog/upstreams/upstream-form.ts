import type {
  CatalogDraft,
  RelayCatalog,
  RelayUpstream,
  UpstreamDraft,
  UpstreamTarget,
} from '../../../../shared/account/relay-catalog'
import { parseNumberText } from '../costs'
import { hostOf } from '../names'

/** An upstream as it is being typed. */
export interface UpstreamForm {
  name: string
  base: string
  keySource: 'env' | 'typed'
  keyEnv: string
  /** Empty: the stored one stays. */
  key: string
  currency: UpstreamDraft['currency']
  rate: string
  anthropic: boolean
}

/** A new upstream is offered a secret that no other uses. */
export function upstreamFormOf({ upstreams, envKeys }: RelayCatalog, saved?: RelayUpstream): UpstreamForm {
  const free = envKeys.find(name => upstreams.every(({ keyEnv }) => keyEnv !== name))
  return {
    name: saved?.name ?? '',
    base: saved?.base ?? '',
    keySource: (saved ? saved.keyEnv : free) ? 'env' : 'typed',
    keyEnv: saved?.keyEnv || free || (envKeys[0] ?? ''),
    key: '',
    currency: saved?.currency ?? 'cny',
    rate: String(saved?.rate ?? 1),
    anthropic: Boolean(saved?.anthropic),
  }
}

export function isValidBase(text: string): boolean {
  return /^https?:\/\/[^\s/?#]+(\/[^\s?#]*)?$/i.test(text.trim())
}

export function isValidRate(text: string): boolean {
  const rate = parseNumberText(text)
  return rate > 0 && rate <= 100
}

/** The key may come later. */
export function canSave({ base, currency, rate, keySource, keyEnv }: UpstreamForm): boolean {
  return isValidBase(base) && (currency === 'cny' || isValidRate(rate)) && (keySource === 'typed' || keyEnv !== '')
}

/** How to reach it as it stands in the form. Null while address or key are missing. */
export function targetOf({ base, keySource, keyEnv, key }: UpstreamForm, saved?: RelayUpstream): UpstreamTarget | null {
  if (!isValidBase(base)) return null
  const place = { ...(saved && { id: saved.id }), base: base.trim() }
  if (keySource === 'env') return keyEnv ? { ...place, keyEnv } : null
  if (key.trim()) return { ...place, key: key.trim() }
  return saved?.key?.source === 'console' ? place : null
}

/** The form in the place of the upstream with this id, or behind the others. */
export function withUpstream({ upstreams }: CatalogDraft, id: string, form: UpstreamForm): Partial<CatalogDraft> {
  const base = form.base.trim()
  const fromSecret = form.keySource === 'env'
  const upstream: UpstreamDraft = {
    id,
    name: form.name.trim() || hostOf(base).replace(/^www\./, '') || id,
    base: base.replace(/\/+$/, ''),
    currency: form.currency,
    rate: parseNumberText(form.rate),
    keyEnv: fromSecret ? form.keyEnv : '',
    anthropic: form.anthropic,
  }
  const key = fromSecret ? '' : form.key.trim()
  const known = upstreams.some(other => other.id === id)
  return {
    upstreams: known ? upstreams.map(other => (other.id === id ? upstream : other)) : [...upstreams, upstream],
    keys: fromSecret || key ? { [id]: key } : {},
  }
}
