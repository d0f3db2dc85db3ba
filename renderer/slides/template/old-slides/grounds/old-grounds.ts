import { commonest } from '../../../../../shared/basics/commonest'
import type { SlideElement } from '../../../../../shared/slides/elements'
import { isGround, wholePage } from '../../../../../shared/slides/old-pictures'
import type { ExampleSlide } from '../example-slide'
import type { SlideLook } from '../slide-look'

/**
 * The pictures behind whole slides, as their backgrounds or as shapes of that size. They are what these show when each has
 * another. Where one of them returns, all are grounds: sections and quotes have their own.
 */
export class OldGrounds {
  /** By slide. */
  private readonly pictures: (string | undefined)[]

  constructor(
    private readonly slides: ExampleSlide[],
    private readonly looks: SlideLook[][],
  ) {
    this.pictures = slides.map(({ bg }, i) => {
      const whole = looks[i]?.filter(({ hasPicture, share }) => hasPicture && share >= wholePage) ?? []
      return [...whole.flatMap(({ els }) => els), bg].flatMap(one => (one?.t === 'image' ? one.src : []))[0]
    })
  }

  /** A new slide may have the background of this one. `isShown`: it may be a photograph that is only shown there. */
  keeps(slide: number, isShown: boolean): boolean {
    const bg = this.slides[slide]?.bg
    const isSame = (other: SlideElement | undefined) =>
      other?.t === 'image' && bg?.t === 'image' && other.src === bg.src
    const returns = this.slides.some((other, i) => i !== slide && isSame(other.bg))
    return bg?.t !== 'image' || (returns && this.isCommon(slide)) || this.belongs(slide, isShown)
  }

  /** It lies behind many of them. */
  isCommon(slide: number): boolean {
    const shown = this.pictures.flatMap((picture, i) => (picture === this.pictures[slide] ? i : []))
    return isGround(shown, this.slides.length)
  }

  /** It is a part of the design. */
  belongs(slide: number, isShown: boolean): boolean {
    const isOnly = this.pictures.every(other => !other || other === this.pictures[slide])
    return ((!!this.usual() || this.isVeiled(slide)) && !isShown) || (this.isCommon(slide) && isOnly)
  }

  isOther(slide: number, isShown: boolean): boolean {
    const [own, usual] = [this.pictures[slide], this.usual()]
    return !!own && !!usual && own !== usual && this.belongs(slide, isShown)
  }

  private isVeiled(slide: number): boolean {
    return !!this.looks[slide]?.some(isVeil)
  }

  /** The one behind most inner slides that have any, if it returns. */
  private usual(): string | undefined {
    const alike = commonest(this.pictures.slice(1, -1).flatMap(picture => picture ?? []))
    return alike.length > 1 ? alike[0] : undefined
  }
}

/** It lies over a whole picture, so that words can stand on that. */
export const isVeil = ({ hasPicture, share, els }: SlideLook) =>
  !hasPicture && share >= wholePage && /"alpha":0?\.\d|(fill|stop)-opacity/.test(JSON.stringify(els))
