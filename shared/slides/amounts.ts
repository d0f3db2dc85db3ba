/** A number with what it counts. */
export interface Amount {
  value: number
  unit: string
}

/** "£1.2m", "118 days", "2,4 Mio. €" */
export function amountIn(text = ''): Amount | undefined {
  const [line = ''] = text.trim().split('\n')
  const [, before = '', digits, after = ''] =
    /^([^\p{L}\p{N}]{0,3})(\d[\d.,’\u00a0\u202f]*)(.{0,16})$/u.exec(line) ?? []
  if (!digits) return undefined
  const [found = '', size = ''] = /^\s?(k|m|mn|mio|million|bn|mrd|billion)\b\.?/i.exec(after) ?? []
  const times = /^k/i.test(size) ? 1e3 : /^m(?!rd)/i.test(size) ? 1e6 : size ? 1e9 : 1
  const unit = `${before}${after.slice(found.length)}`.replace(/\s/g, '').replace(/s$/, '')
  return { value: numberOf(digits) * times, unit }
}

/** "1,435", "1.435,5" and "12,5" */
export function numberOf(digits: string): number {
  const isWhole = /^[1-9]\d{0,2}([.,’ \u00a0\u202f]\d{3})+$/.test(digits)
  const [, whole = digits, decimals = ''] = (!isWhole && /^(.*)[.,](\d*)$/.exec(digits)) || []
  return Number(`${whole.replace(/\D/g, '')}.${decimals}`)
}

export const sumOf = (all: number[]) => all.reduce((sum, one) => sum + one, 0)
