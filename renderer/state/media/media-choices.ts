import type { GenParams } from '../../../shared/chat/generation'
import type { VideoSpec } from '../../../shared/media/video-interfaces'
import { usualValue } from '../../../shared/media/video-spec'
import type { ModelChoice } from '../../../shared/models/providers'
import type { Settings } from '../../../shared/settings/settings'
import { modelKeyOf } from '../models/effort'

/**
 * What the message box shows for a video model, and sends along: what was last picked for it, else the usual values. The
 * shape of a picture that goes along comes before the usual one.
 */
export function resolveMediaChoices(
  { media }: Pick<Settings, 'media'>,
  choice: ModelChoice,
  spec: VideoSpec,
  withPicture: boolean,
): { values: GenParams; count: number } {
  const stored = media.choices?.[modelKeyOf(choice)]
  const values = spec.params.map(param => {
    const { key } = param
    const own = key === 'ratio' && withPicture ? 'adaptive' : undefined
    return [key, usualValue(spec, param, stored?.[key], own, media.defaults[key])]
  })
  return {
    values: { ...Object.fromEntries(values), ...spec.fixed },
    count: Math.min(4, Math.max(1, Math.round(stored?.count ?? 1))),
  }
}
