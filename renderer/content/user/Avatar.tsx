/*
 * Draws the picture from the settings, or else initials that are marked as fresh once they differ
 * from those first drawn.
 */
import { useState } from 'react'
import { classNames } from '../../kit/class-names'
import { useStore } from '../../state'
import { avatarInitials } from './user-picture'
import './Avatar.css'

/** The user's picture, or the first letters of the name. */
export function Avatar({ size = 28 }: { size?: number }) {
  const picture = useStore(({ settings }) => settings?.avatar)
  const letters = avatarInitials(useStore(({ settings }) => settings?.userName) ?? '')
  // State keeps the letters of the first drawing, so they carry no `fresh` class when the avatar
  // appears.
  const [first] = useState(letters)
  if (picture) return <img className="avatar" src={picture} alt="" width={size} height={size} />
  // Two letters need a smaller font: at size 28 about 10 px instead of 13.
  const share = [...letters].length > 1 ? 0.36 : 0.46
  return (
    <span className="avatar" style={{ width: size, height: size, fontSize: size * share }} aria-hidden>
      <span key={letters} className={classNames(letters !== first && 'fresh')} data-letters={letters} />
    </span>
  )
}
