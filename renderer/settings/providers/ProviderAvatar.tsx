/*
 * Draws a service's sign: the first letter of its name on a circle in the preset's colour, or the
 * logo for the account's own service. The name is split by code points, so an emoji in front isn't
 * cut in half.
 */
import { findPreset } from '../../../shared/models/provider-presets'
import { SparkLogo } from '../../kit/logo/SparkLogo'
import './ProviderAvatar.css'

interface ProviderAvatarProps {
  provider: { preset: string; name: string }
  size?: number
}

/** The round sign of a service. */
export function ProviderAvatar({ provider: { preset, name }, size = 28 }: ProviderAvatarProps) {
  // The logo is drawn smaller than the circle would be: a size of 44 gives 27.
  if (preset === 'tavrin') return <SparkLogo size={Math.round(size * 0.62)} />
  return (
    <span className="provider-avatar" style={{ '--c': findPreset(preset)?.color, '--size': `${size}px` }} aria-hidden>
      {[...name.trim()][0]?.toUpperCase()}
    </span>
  )
}
