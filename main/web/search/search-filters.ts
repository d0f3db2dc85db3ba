/*
 * Reads count, recency, sites and region from whatever the model wrote; what can't be used is left
 * out, never refused.
 */
import type { SearchFilters } from '../../../shared/workspace'

const spans = ['day', 'week', 'month', 'year'] as const
const mostSites = 6

/** The limits that the model gave a search, in whatever way it wrote them. */
export function normalizeSearchArgs(args: Record<string, unknown>, most: number): SearchFilters {
  // Text that is no number gives NaN, which fails count > 0 below just as zero does.
  const count = Math.round(Number(args.count))
  const span = String(args.recency ?? args.time_range ?? '').toLowerCase()
  const recency = spans.find(name => name === span)
  const sites = [...new Set(listOf(args.sites ?? args.site).map(domainOf))]
    .filter(site => /^([a-z\d-]+\.)+[a-z\d-]+$/.test(site))
    .slice(0, mostSites)
  const code = String(args.region ?? '')
    .trim()
    .toUpperCase()
  const region = code === 'UK' ? 'GB' : code
  return {
    ...(count > 0 && { count: Math.min(most, count) }),
    ...(recency && { recency }),
    ...(sites.length > 0 && { sites }),
    ...(/^[A-Z]{2}$/.test(region) && { region }),
  }
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : typeof value === 'string' ? value.split(/[,\s]+/) : []
}

function domainOf(value: unknown): string {
  // The order matters: "site:" has to go before the scheme behind it can be matched, and the
  // scheme before the path is cut at the first slash.
  return String(value)
    .trim()
    .toLowerCase()
    .replace(/^site:/, '')
    .replace(/^https?:\/\//, '')
    .replace(/\/.*$/s, '')
}
