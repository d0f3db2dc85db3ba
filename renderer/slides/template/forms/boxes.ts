import { luminance } from '../../../../shared/slides/colors'
import type { PanelLook, TitleBox } from '../../../../shared/slides/house/box-looks'
import { manySlides } from '../../../../shared/slides/old-pictures'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import type { DrawGround } from '../../look/ground-painter'
import { pageColors } from '../drawing/text'
import type { TemplateLayout } from '../layouts'
import { drawnOn } from '../old-slides/content-colors'
import type { ExampleSlide } from '../old-slides/example-slide'
import { numberPlate } from '../old-slides/grounds/plates'
import { barsOfLayouts } from '../old-slides/tables/tables'
import type { House } from '../pages/house'
import { isSquare, paletteOf, panelColor } from '../palette'
import { paleField, panelLook, withoutLoudFills } from '../panels'
import { hasBareFigures } from './bare-figures'
import { blockArrow } from './block-arrows'
import { closingBox, closingPlace } from './closing-box'
import { drawnShapes, shapesOnLayout } from './drawn-shapes'
import { figureShapes } from './figure-shapes'
import { filledBoxes, headsOfBoxes } from './filled-boxes'
import { boxFinish, shadedBoxes } from './finish'
import { freeBoxes, freeOutline } from './free-boxes'
import { quoteLook } from './quotes'
import { inColors, jobsOfColors } from './several-colors'
import { stepLook } from './steps'
import { stopLook } from './stops'
import { strayColors } from './stray-colors'
import { strongCards } from './strong-cards'
import { seenThrough } from './veils'
import {
  areForMessages,
  hasCentredWords,
  isFrameOf,
  sideBoxes,
  sideFrames,
  titleBox,
  writtenBoxes,
} from './written-boxes'

/** What the house's boxes and steps look like. */
export async function boxesOf(house: House, frame: TemplateFrame, draw: DrawGround) {
  const { page, layouts, layoutOf, sistersOf, slides } = house
  const { part, under, body = page, colors } = frame
  const { parts, oldSlides } = onGroundOf(part, house)
  const ofMaster = sistersOf(part)
  const ofTheme = ofMaster.slice(0, 1).flatMap(layout => paletteOf(layout).accents)
  const allShapes = drawnShapes(parts, layoutOf)
  const stray = strayColors(allShapes, ofTheme)
  const isOwn = (one: object) => !('fill' in one && typeof one.fill === 'string' && stray.includes(one.fill))
  const paper = (await draw(under)).main(body)
  const onPages = oldSlides.map(slide => drawnOn(slide).filter(isOwn))
  const { seen: onSlides, finish: ofVeils } = seenThrough(onPages, paper)
  // Who gave a talk with many slides, and never one on that layout, has no such boxes.
  const isUsed = ({ part }: TemplateLayout) => oldSlides.some(({ layout }) => layout.part === part)
  const drawnFor = oldSlides.length > manySlides ? ofMaster.filter(isUsed) : ofMaster
  const drawings = [...onSlides, ...drawnFor.map(({ deco, plates }) => [...deco, ...plates])]
  const accents = [...(colors?.accents ?? []), ...ofTheme]
  const shapes = allShapes.map(all => all.filter(isOwn))
  const written = writtenBoxes(oldSlides, slides, page)
  const sides = sideFrames(written)
  const forAll = drawings.map(els => els.filter(one => !sides || !isFrameOf(sides, one)))
  const shaded = shapes.map(shadedBoxes)
  const drawn = withoutLoudFills(
    panelLook([...forAll, ...shaded, ...shapes.map(freeBoxes)], page, paper),
    [...onSlides, ...shaded],
    accents,
  )
  const title = titleBox(written, slides)
  const panels = filledBoxes(shapes, page, paper) ?? drawn ?? (title && asPanel(title))
  const [bars, heads] = [barsOfLayouts(ofMaster), headsOfBoxes(shapes)]
  const figures = figureShapes(shapes, page)
  const boxes = panels && {
    ...panels,
    outline: freeOutline(panels, shapes.flat()),
    ...(hasCentredWords(panels, shapes, page) && { isCentred: true }),
    ...(isUncounted(oldSlides) && { isUncounted: true }),
    ...jobsOfColors(panels, figures, shapes, page),
    ...(areForMessages(panels, written, page) && { isForMessages: true }),
  }
  const boxesOfSides = sideBoxes(written, page)
  const isForBareSides = ({ type, deco, plates }: TemplateLayout) =>
    /^two(Obj|TxTwoObj)$/.test(type) && !panelLook([[...deco, ...plates]], page, paper)
  return {
    panel: panelColor(oldSlides),
    tint: paleField(drawings, page, paper),
    panels: boxes,
    titleBox: title,
    sideFrames: sides,
    sideBoxes: boxesOfSides,
    hasBareSides: !boxesOfSides && !sides && !boxes?.sides && drawnFor.some(isForBareSides),
    hasBareFigures: hasBareFigures(oldSlides, written, drawnFor),
    closing: closingPlace(ofMaster, page) ?? closingBox(allShapes, page),
    arrow: blockArrow(shapes),
    strong: panels?.ink ? undefined : strongCards(oldSlides, page),
    finish: ofVeils ? { ...boxFinish(shapes, page), ...ofVeils } : boxFinish(shapes, page),
    figures,
    steps: inColors(stepLook(shapes, page), boxes, colors?.fills ?? []),
    stops: stopLook(shapes, shapesOnLayout(layoutOf(part)), page),
    bubble: quoteLook(shapes, page),
    bars: bars ?? heads,
    plate: numberPlate(oldSlides, paper, colors?.fills?.[0]),
    isSquare: isSquare(layouts, oldSlides) && !shaded.flat().some(({ radius }) => radius),
  }
}

/** Of a house with dark and light pages, only those like this one: white boxes would glare on a dark page. */
function onGroundOf(part: string, { parts, layoutOf, oldSlides }: House): Pick<House, 'parts' | 'oldSlides'> {
  const groundOf = ({ context }: TemplateLayout) => luminance(pageColors(context).background ?? '#FFFFFF')
  const ground = groundOf(layoutOf(part))
  const alike = oldSlides.filter(({ layout }) => Math.abs(groundOf(layout) - ground) < 0.5)
  if (alike.length === 0 || alike.length === oldSlides.length) return { parts, oldSlides }
  const slides = parts.slides.filter(slide => alike.some(one => one.part === slide.part))
  return { parts: { ...parts, slides }, oldSlides: alike }
}

/** A few slides may only have had nothing to number. */
const isUncounted = (slides: ExampleSlide[]) =>
  slides.length >= 6 &&
  !slides.some(({ pieces }) =>
    pieces.some(({ words }) =>
      words.some(({ text, isField }) => !isField && /^(0?[123]|[一二三壹贰叁])\.?$/.test(text.trim())),
    ),
  )

const asPanel = ({ fill, radius, stroke, strokeW }: TitleBox): PanelLook => ({
  fills: fill ? [fill] : [],
  radius,
  stroke,
  strokeW,
})
