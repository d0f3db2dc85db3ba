import type { GenParams } from '../../../shared/chat/generation'
import type { VideoSpec } from '../../../shared/media/video-interfaces'
import { usualValue } from '../../../shared/media/video-spec'
import type { ModelChoice } from '../../../shared/models/providers'
import type { Settings } from '../../../shared/settings/settings'
import { modelKeyOf } from '../models/effort'

/** What the composer sends along for a video model: what was last picked for it, else the usual values. */
export function resolveMediaChoices(
  { media }: Pick<Settings, 'media'>,
  choice: ModelChoice,
  spec: VideoSpec,
): { values: GenParams; count: number } {
  const stored = media.choices?.[modelKeyOf(choice)]
  const values = spec.params.map(param => [
    param.key,
    usualValue(spec, param, stored?.[param.key], media.defaults[param.key]),
  ])
  return {
    values: { ...Object.fromEntries(values), ...spec.fixed },
    count: Math.min(4, Math.max(1, Math.round(stored?.count ?? 1))),
  }
}
