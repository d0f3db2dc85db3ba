import type { ModelDraft } from '../../../shared/account/relay-catalog'
import { firstFree } from '../../../shared/basics/first-free'

/** Names of models, and the ids that upstreams and models get in the catalogue. An id never changes. */

const longestModelId = 80
/** Labels of a host that say nothing about whose it is. */
const plainLabels = ['www', 'api', 'open', 'openapi']

export function isValidCatalogName(name: string): boolean {
  return name === name.trim() && /^\P{C}{1,120}$/u.test(name)
}

export function nameAtUpstream({ id, upstreamModel }: ModelDraft): string {
  return upstreamModel || id
}

/** Empty when it is no address. */
export function hostOf(address: string): string {
  return URL.canParse(address) ? new URL(address).hostname : ''
}

/** "alpha" for https://api.alpha.example/v1. */
export function newUpstreamId(upstreams: { id: string }[], name: string, address: string): string {
  const host = hostOf(address)
  const labels = /^[\d.]+$|^\[/.test(host) ? [] : host.split('.').filter(label => label && !plainLabels.includes(label))
  const word = (labels.at(-2) ?? labels[0] ?? name).toLowerCase()
  const stem =
    word
      .replace(/[^a-z\d_-]/g, '')
      .replace(/^[^a-z]+/, '')
      .slice(0, 28) || 'upstream'
  return firstFree(
    count => stem + count,
    id => upstreams.some(upstream => upstream.id === id),
  )
}

/** The model's name where that will do. A second model of the same name is told apart by its upstream. */
export function uniqueCatalogModelId(used: ReadonlySet<string>, name: string, upstreamId: string): string {
  const tidy = name.replace(/[^\p{L}\p{N}\p{M}_.:/@+-]+/gu, '-')
  const fits = tidy === name && [...name].length <= longestModelId
  const base = cut(fits ? name : tidy.replace(/^-+|-+$/g, ''), longestModelId) || 'model'
  if (!used.has(base)) return base
  const idWith = (count: string) => {
    const suffix = `@${upstreamId}${count}`
    return cut(base, longestModelId - suffix.length) + suffix
  }
  return firstFree(idWith, id => used.has(id))
}

const cut = (text: string, length: number) => [...text].slice(0, length).join('')
