import type { Box, LaidSlide } from '../../../shared/slides/elements'
import type { TemplateParts } from '../../../shared/slides/template'
import type { DeckTheme } from '../../../shared/slides/themes'
import { newCanvas } from '../pictures/canvas'
import { renderStage } from '../stage/stage'
import { Ground, grain, grainsOf } from './ground'

/** Draws grounds. It lives as long as one deck is laid out, and remembers its pictures. */
export class GroundPainter {
  private readonly pictures = new Map<string, Promise<string>>()

  constructor(
    readonly page: Box,
    readonly template?: TemplateParts,
  ) {}

  /** All of a slide but its letters, or all: also what marks them, and the words that decorate a company's pages. */
  async beneathWords(slide: LaidSlide, theme: DeckTheme, withWords = false): Promise<Ground> {
    const { w, h } = this.page
    const picture = await this.picture(theme, slide, withWords ? withFormulas : withoutLetters)
    const pen = newCanvas(grainsOf(this.page), theme.bg)
    if (picture) pen.drawImage(picture, 0, 0, w / grain, h / grain)
    return new Ground(this.page, pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height).data)
  }

  /** As the stage does. A page can't photograph itself, but it can draw a picture that holds markup. */
  private async picture(theme: DeckTheme, slide: LaidSlide, style: string): Promise<HTMLImageElement | undefined> {
    const holder = document.createElement('template')
    const stage = { theme, page: this.page, templateMedia: this.template?.media ?? {}, partsOnly: false }
    holder.innerHTML = style + renderStage(slide, stage)
    for (const live of holder.content.querySelectorAll('iframe, video')) live.remove()
    // A picture inside a picture can't fetch anything, and need not be larger than a ground.
    for (const picture of holder.content.querySelectorAll('img')) {
      const { src } = picture
      const copy = this.pictures.get(src) ?? smallCopy(src)
      this.pictures.set(src, copy)
      picture.src = await copy
    }
    const { w, h } = this.page
    const page = new XMLSerializer().serializeToString(holder.content)
    const frame = `<foreignObject width="${w}" height="${h}">${page}</foreignObject>`
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}">${frame}</svg>`
    return loaded(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`)
  }
}

function loaded(src: string): Promise<HTMLImageElement | undefined> {
  const picture = Object.assign(new Image(), { src })
  return picture.decode().then(
    () => picture,
    error => void console.warn('a ground lacks a picture', String(error)),
  )
}

const withoutLetters = `<style>
  * { -webkit-text-fill-color: transparent !important; text-shadow: none !important }
  .decoration * { -webkit-text-fill-color: currentcolor !important }
  text, .formula { visibility: hidden }
</style>`

/** A field in their colour: the style sheet that sets them isn't there. */
const withFormulas = '<style>.formula { background: currentcolor }</style>'

const copyWidth = 480

async function smallCopy(address: string): Promise<string> {
  const picture = await loaded(address)
  if (!picture) return 'data:,'
  const [w, h] = [picture.naturalWidth || copyWidth, picture.naturalHeight || copyWidth]
  const scale = Math.min(1, copyWidth / w)
  const pen = newCanvas({ w: w * scale, h: h * scale })
  pen.drawImage(picture, 0, 0, pen.canvas.width, pen.canvas.height)
  return pen.canvas.toDataURL()
}
