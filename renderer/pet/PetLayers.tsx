/*
 * Draws the duck as nested, absolutely sized layers, with all measures taken from the rig and
 * scaled to the height of the stage. The elements carry `data-part` names, by which the stage
 * looks them up once and hands them to the pet that moves them, so nothing here renders again for
 * a movement. Nesting decides what moves together, and the order of siblings decides what covers
 * what. The only thing that comes back from here is the click on the duck, through `onPat`.
 */
import type { CSSProperties, MouseEvent, ReactNode } from 'react'
import { translate } from '../../shared/texts/translate'
import type { PetPartName } from './drawing'
import base from './pictures/base.webp'
import legL from './pictures/legL.webp'
import legR from './pictures/legR.webp'
import low from './pictures/low.webp'
import mouth from './pictures/mouth.webp'
import open from './pictures/open.webp'
import pupil from './pictures/pupil.webp'
import sock from './pictures/sock.webp'
import strip from './pictures/strip.webp'
import torso from './pictures/torso.webp'
import { petRig, pictureBoxes, sockRig } from './rig'

const pictures = { base, legL, legR, low, mouth, open, pupil, sock, strip, torso }

/**
 * The stage also derives the pet's width from this and passes it to the pet, so picture and
 * movement keep one scale.
 */
export const petStageHeight = 68
const scale = petStageHeight / petRig.height
/**
 * The sock has units of its own: `sockRig.scale` turns them into units of the duck, `scale` turns
 * those into pixels.
 */
const sockScale = scale * sockRig.scale

const px = (units: number, by = scale) => `${(units * by).toFixed(2)}px`
/**
 * For `transform-origin`, counted from the top left corner of the element that turns.
 */
const pivot = ([x, y]: readonly [number, number], by = scale) => `${px(x, by)} ${px(y, by)}`

/** The duck in layers, the hindmost first. What moves by itself is a layer of its own, which turns about its joint. */
export function PetLayers({ onPat }: { onPat(): void }) {
  // The loose sock stays outside the bot, so it doesn't move along with the duck. `top` puts the
  // ground line of the rig on the lower edge of the box around it. The torso comes after the head
  // and covers the neck, and the button comes last to catch the clicks.
  return (
    <>
      <div data-part="sock" className="pet-sock" style={sockSize}>
        <img src={pictures.sock} alt="" draggable={false} />
      </div>
      <div
        data-part="bot"
        className="pet-bot"
        style={{ width: px(petRig.width), height: petStageHeight, top: `calc(100% - ${px(petRig.ground)})` }}
      >
        <Layer part="body" at={[petRig.width / 2, petRig.ground]}>
          <Layer part="legR" at={petRig.hipR}>
            <Picture name="legR" />
          </Layer>
          <Layer part="legL" at={petRig.hipL}>
            <Picture name="legL" />
          </Layer>
          <Layer part="upper" at={petRig.hips}>
            <Head />
            <Picture name="torso" />
            <Layer part="front" at={petRig.neck}>
              <Picture name="open" part="open" />
            </Layer>
            <button
              type="button"
              className="pet-hit"
              style={{ left: px(30), width: px(600), height: px(660) }}
              tabIndex={-1}
              aria-label={translate('摸摸机器鸭')}
              onMouseDown={keepFocus}
              onClick={onPat}
            />
          </Layer>
        </Layer>
      </div>
      <SleepMark />
    </>
  )
}

/** The press must not end the writing. */
const keepFocus = (event: MouseEvent) => event.preventDefault()

const sockSize: CSSProperties = { width: px(sockRig.width, sockScale), height: px(sockRig.height, sockScale) }

function Head() {
  const [cuffX, cuffY] = sockRig.hold
  const [tipX, tipY] = petRig.tip
  // The cuff must lie on the tip of the beak. `left` and `top` subtract the hold point in duck
  // units, while the pivot is the same point in pixels, so the sock swings about the very spot
  // where it is held. It stands between `mouth` and `low`, which puts it inside the beak.
  return (
    <Layer part="head" at={petRig.neck}>
      <Picture name="mouth" part="mouth" />
      <div
        data-part="held"
        className="pet-held"
        style={{
          ...sockSize,
          left: px(tipX - cuffX * sockRig.scale),
          top: px(tipY - cuffY * sockRig.scale),
          transformOrigin: pivot(sockRig.hold, sockScale),
        }}
      >
        <img src={pictures.sock} alt="" draggable={false} />
      </div>
      <Layer part="low" at={petRig.hinge}>
        <Picture name="low" />
      </Layer>
      <Picture name="base" />
      <Picture name="strip" part="strip" />
      <Layer part="pupil" at={petRig.eye}>
        <Picture name="pupil" />
      </Layer>
      <Eyelids />
    </Layer>
  )
}

function Layer({ part, at, children }: { part: PetPartName; at: readonly [number, number]; children: ReactNode }) {
  // A child's pivot is in the coordinates of the whole duck, not of its parent, which works as
  // long as each layer covers the same box.
  return (
    <div data-part={part} className="pet-layer" style={{ transformOrigin: pivot(at) }}>
      {children}
    </div>
  )
}

/**
 * Give `part` only to a picture that is moved by itself; the others go along with their layer. The
 * stage takes the first element with a name, so no name may occur twice.
 */
function Picture({ name, part }: { name: keyof typeof pictures; part?: PetPartName }) {
  const [left = 0, top = 0, width = 0, height = 0] = pictureBoxes[name]
  return (
    <img
      data-part={part}
      src={pictures[name]}
      alt=""
      draggable={false}
      style={{ left: px(left), top: px(top), width: px(width), height: px(height) }}
    />
  )
}

/** The colours of the lens housing and the pupil in duck.svg. */
const metal = '#c9c5bc'
const pupilInk = '#2c2a2b'

/** The lids slide out of the housing from above and below, and meet in a sleepy curve; a happy eye is an arc. */
function Eyelids() {
  const [x, y] = petRig.eye
  // The view box has the units of the rig, so the eye's centre fits as it is, but the paths are
  // fixed numbers around x = 214 and must be redrawn if the eye moves. Both lid edges sag in the
  // middle, the upper from 158 to 181 and the lower from 280 to 300, so they fit together when
  // shut. The clip hides what lies outside the lens.
  return (
    <svg viewBox={`0 0 ${petRig.width} ${petRig.height}`} aria-hidden>
      <clipPath id="pet-eye">
        <circle cx={x} cy={y} r="54" />
      </clipPath>
      <g clipPath="url(#pet-eye)">
        <g data-part="lidTop">
          <path d="M150 110V158Q214 204 278 158V110Z" fill={metal} stroke="#5f5c59" strokeWidth="8" />
        </g>
        <g data-part="lidBot">
          <path d="M150 280Q214 320 278 280V370H150Z" fill={metal} stroke={pupilInk} strokeWidth="15" />
        </g>
        <g data-part="lidHappy" opacity="0">
          <circle cx={x} cy={y} r="54" fill={metal} />
          <path d="M180 256Q214 198 248 256" fill="none" stroke={pupilInk} strokeWidth="17" strokeLinecap="round" />
        </g>
      </g>
    </svg>
  )
}

/** A Z of pixels. */
function SleepMark() {
  return (
    <svg data-part="zz" className="pet-zz" viewBox="0 0 5 5" aria-hidden>
      <path d="M0 0h5v1H0zM3 1h1v1H3zM2 2h1v1H2zM1 3h1v1H1zM0 4h5v1H0z" fill="currentColor" />
    </svg>
  )
}
