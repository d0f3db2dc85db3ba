import { setTimeout as wait } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Display, HelperWindow, Picture, Point, Rect, Size } from '../../../desktop'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { log, type Program } from '../../shell'
import type { Computer } from '../computer'
import type { ComputerSession } from '../session'
import { displayAtPhysicalPoint, physicalBounds, type ShotGeometry, screenshotSize } from './geometry'
import { type HiddenArea, hiddenAreas, type MaskEntry, paintOver } from './mask'
import { atMostWide, cropAround } from './pictures'

export interface MaskedPicture {
  picture: Picture
  hidden: HiddenArea[]
}

/** One display at one moment, with all that the model may not see painted over. */
export interface Look {
  geometry: ShotGeometry
  /** A part of the display, given in pixels of the screen, as a picture of this size. */
  show(part: Rect, size: Size): Promise<MaskedPicture>
}

const triesForAStillScreen = 6

/** The model's eyes. No picture of the screen leaves here unmasked. */
export class Sight {
  constructor(
    private readonly program: Pick<Program, 'platform' | 'attachments'>,
    private readonly computer: Pick<Computer, 'helper' | 'apps' | 'control'>,
  ) {}

  /** The display in use; else that of an allowed app in front; else the pointer's. */
  async chooseComputerDisplay(session: ComputerSession): Promise<Display> {
    const { screen } = this.program.platform
    const kept = screen.displays().find(({ id }) => id === session.display)
    if (kept) return kept
    const { helper, apps } = this.computer
    const front = await helper.front()
    const allowed = front && apps.grantFor(session, apps.identify(front))
    const display = allowed ? this.displayOf(front) : screen.nearest(await screen.pointer())
    session.display = display.id
    return display
  }

  displayOf({ x, y, w, h }: HelperWindow): Display {
    return displayAtPhysicalPoint(this.program.platform.screen, { x: x + w / 2, y: y + h / 2 })
  }

  /** From now on the model's coordinates refer to this. */
  async look(session: ComputerSession): Promise<Look> {
    const display = await this.chooseComputerDisplay(session)
    const { taken, phys, entries } = await this.captureStill(session, display)
    paintOver(taken, phys, entries)
    session.shot = { display, phys, size: screenshotSize(display) }
    return {
      geometry: session.shot,
      show: async (part, size) => ({
        picture: await fitted(
          part === phys ? taken : taken.crop({ ...part, x: part.x - phys.x, y: part.y - phys.y }),
          size,
        ),
        hidden: hiddenAreas(entries, part, size),
      }),
    }
  }

  async takeScreenshot(session: ComputerSession): Promise<MaskedPicture & { geometry: ShotGeometry }> {
    const { geometry, show } = await this.look(session)
    return { ...(await show(geometry.phys, geometry.size)), geometry }
  }

  /** Stores a picture for a card, and answers its address. */
  async saveComputerShot(picture: Picture, quality = 78): Promise<string> {
    const bytes = await (await atMostWide(picture, 960)).jpeg(quality)
    return attachmentUrl(await this.program.attachments.saveAttachment('computer.jpg', bytes))
  }

  /** The screen as it is now around a point, for a card. Nothing when that fails: the card can do without. */
  async actionShot(session: ComputerSession, point: Point, size: Size = { width: 480, height: 270 }, quality?: number) {
    try {
      const { piece, mark } = cropAround((await this.takeScreenshot(session)).picture, point, size)
      return { shot: await this.saveComputerShot(piece, quality), mark }
    } catch (error) {
      log('computer: no picture for the card:', error)
      return null
    }
  }

  /** A window that comes, goes or moves while the picture is taken would stand beside its paint. */
  private async captureStill(session: ComputerSession, display: Display) {
    for (let tries = 0; tries < triesForAStillScreen; tries++) {
      if (tries > 0) await wait(60 * tries)
      const entries = await this.windowsForMask(session)
      const taken = await this.captureDisplay(display)
      if (isDeepStrictEqual(entries, await this.windowsForMask(session))) {
        return { ...(await this.inPixels(taken, display)), entries }
      }
    }
    throw new Error(translate('屏幕上的窗口一直在动，截不到屏幕'))
  }

  /** Bounds are rounded: a picture that differs by just that is the true one. Scaling it would take long, and blur it. */
  private async inPixels(taken: Picture, display: Display): Promise<{ taken: Picture; phys: Rect }> {
    const phys = physicalBounds(this.program.platform.screen, display)
    const { width, height } = taken
    const fits = Math.max(Math.abs(width - phys.width), Math.abs(height - phys.height)) <= display.scale
    return fits ? { taken, phys: { ...phys, width, height } } : { taken: await fitted(taken, phys), phys }
  }

  private async captureDisplay({ id }: Display): Promise<Picture> {
    const { screen } = this.program.platform
    const picture = (await this.computer.control.overlay.unseen(() => screen.capture())).get(id)
    if (!picture || picture.empty) throw new Error(translate('截不到屏幕'))
    return picture
  }

  private async windowsForMask(session: ComputerSession): Promise<MaskEntry[]> {
    const { helper, apps, control } = this.computer
    return (await helper.windows()).reverse().flatMap(win => {
      const { x, y, w: width, h: height, shape } = win
      if (win.min || win.ghost || width < 2 || height < 2 || control.overlay.is(win)) return []
      const app = apps.identify(win)
      const show = app.key === 'shell' ? 'backdrop' : apps.grantFor(session, app) !== undefined
      if (show && win.glass) return [] // what shows through it may still be hidden
      return { rect: { x, y, width, height }, shape, show, name: app.name }
    })
  }
}

async function fitted(picture: Picture, { width, height }: Size): Promise<Picture> {
  return picture.width === width && picture.height === height ? picture : picture.resize({ width, height })
}
