import type { HardwareInfo } from '../../../shared/models/local-models'
import type { OllamaModelInfo } from './ollama'

type Facts = Pick<OllamaModelInfo, 'trained' | 'layers' | 'kvHeads' | 'headDim' | 'params'>
type Hardware = Pick<HardwareInfo, 'vramMB' | 'ramMB' | 'tier'>

const tierLimits = { low: 16_384, mid: 65_536, high: 131_072 }
const least = 4096
const step = 2048
/** Bytes of a model file per billion parameters, at the usual precision. */
const bytesPerBillion = 600_000_000
/** Of the graphics memory: other programs draw too. */
const usableShare = 0.92
/** Bytes that Ollama needs besides model and context. */
const overhead = 700 * 1024 ** 2

/**
 * How many tokens of context fit beside a model on the graphics card. What doesn't fit is computed by the processor,
 * ten times as slowly. `size` is that of the model's file in bytes.
 */
export function fitContext(facts: Facts | null, size: number | null, { vramMB, ramMB, tier }: Hardware): number {
  const limit = Math.min(facts?.trained ?? 32_768, tierLimits[tier])
  const wanted = vramMB === null ? (ramMB >= 30_000 ? 16_384 : 8192) : roomOnCard()
  return Math.max(least, Math.min(limit, Math.floor(wanted / step) * step))

  function roomOnCard(): number {
    const modelBytes = size ?? (facts?.params ?? 8) * bytesPerBillion
    const free = (vramMB ?? 0) * 1024 ** 2 * usableShare - modelBytes - overhead
    return free > 0 ? free / bytesPerToken(facts, size) : least
  }
}

/** Two values of two bytes for each layer and head; without facts, estimated from the model's size. */
export function bytesPerToken(facts: Facts | null, size: number | null): number {
  const { layers, kvHeads, headDim, params } = facts ?? {}
  if (layers && kvHeads && headDim) return 2 * layers * kvHeads * headDim * 2
  return 131_072 * Math.sqrt(Math.max(1, (params ?? (size ? size / bytesPerBillion : 8)) / 8))
}
