import type { MediaFacts } from '../../../../shared/account/relay-catalog'
import { allRatios } from '../../../../shared/media/video-interfaces'

/** What the well-known video models make; the first row that fits counts. `ratios`: so many of `allRatios`. */
const videoModelCaps: [name: RegExp, durations: number[], resolutions: string[], ratios: number][] = [
  [/\bveo/, [4, 6, 8], ['720p', '1080p'], 2],
  [/seedance|doubao.*video/, [5, 10], ['480p', '720p', '1080p'], 6],
  [/kling/, [5, 10], ['720p', '1080p'], 3],
  [/hailuo|minimax.*video/, [6, 10], ['768p', '1080p'], 1],
  [/wan.*[ti]2v/, [5, 10], ['480p', '720p', '1080p'], 5],
  [/vidu/, [4, 8], ['360p', '720p', '1080p'], 3],
]

/** Upstreams that sell each resolution as a model of its own say it at the end of the name: "…-720p". */
export function videoCapsFromName(modelName: string): MediaFacts | undefined {
  const name = modelName.toLowerCase()
  const row = videoModelCaps.find(([pattern]) => pattern.test(name))
  const known = row && { durations: row[1], resolutions: row[2], ratios: allRatios.slice(0, row[3]) }
  const [, lines] = /[-_](240|360|480|540|720|768|1080|1440|2160)p?$/.exec(name) ?? []
  return lines ? { ...known, resolutions: [`${lines}p`] } : known
}
