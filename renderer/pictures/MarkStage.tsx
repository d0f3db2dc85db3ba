/*
 * Shows the picture fitted to the stage and turns pointer movement into marks on the layer. Points
 * are kept in pixels of the picture, and `zoom` leads from them to the screen. A press begins a
 * mark, moves extend it, and a release ends it and calls `onChange`. Lines go straight onto the
 * layer's canvas as they grow, while a box is only a preview until the release.
 */
import { type PointerEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { boxBetween, type MarkLayer, type MarkTool, markColor, type Point } from './mark-layer'
import { markOpacity } from './marked-picture'
import { useBoxKeys } from './use-box-keys'

interface MarkStageProps {
  picture: ImageBitmap
  layer: MarkLayer
  tool: MarkTool
  /** Size of brush and eraser on the screen. */
  brush: number
  /** A mark was finished. */
  onChange(): void
}

/** The picture with its marks, and the pointer that makes them. */
export function MarkStage({ picture, layer, tool, brush, onChange }: MarkStageProps) {
  const { width, height } = layer
  const stage = useRef<HTMLDivElement>(null)
  const zoom = useZoom(stage, layer)
  // Null while the pointer is away, which hides the ring.
  const [pointer, setPointer] = useState<Point | null>(null)
  // Set from press to release; it tells a stroke from mere hovering.
  const [start, setStart] = useState<Point | null>(null)
  const keys = useBoxKeys(layer, onChange)

  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    // Moves and the release keep coming here when the pointer leaves the picture. Without this a
    // stroke that ends outside would stay open.
    event.currentTarget.setPointerCapture(event.pointerId)
    const [point] = pointsOf(event, layer)
    if (!point) return
    setStart(point)
    // `brush` is a size on the screen: 48 at a zoom of 0.5 becomes 96 pixels of the picture, so
    // the line is as wide as the ring.
    if (tool !== 'box') layer.startLine(tool, brush / zoom, point)
  }
  const move = (event: PointerEvent) => {
    const points = pointsOf(event, layer)
    setPointer(points.at(-1) ?? null)
    // Draws through every place in between, so a quick curve doesn't turn into a few long straight
    // pieces.
    if (start && tool !== 'box') for (const point of points) layer.drawTo(point)
  }
  // Also ends a stroke that the system cancels; what was drawn until then stays.
  const release = (event: PointerEvent) => {
    if (!start) return
    // Where the pointer is now: after a quick flick its last move isn't drawn yet.
    if (tool === 'box') layer.addBox(start, pointsOf(event, layer).at(-1) ?? start)
    setStart(null)
    // The layer changed in place, which React can't notice. This call lets the owner keep it and
    // render again.
    onChange()
  }
  // Serves as the spoken label and as the visible line below, which is hidden from screen readers
  // so that it isn't read twice.
  const hint = translate('图片：方向键移动方框，Shift+方向键改变大小，Enter 标记，Esc 放弃')
  return (
    <div ref={stage} className="mark-stage">
      <div
        className={classNames('mark-picture', tool)}
        style={{ width: width * zoom, height: height * zoom }}
        role="application"
        aria-label={hint}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes keys
        tabIndex={0}
        onKeyDown={keys.onKeyDown}
        onPointerDown={press}
        onPointerMove={move}
        onPointerUp={release}
        onPointerCancel={release}
        onPointerLeave={() => setPointer(null)}
      >
        <PictureCanvas picture={picture} zoom={zoom} />
        <div ref={box => box?.replaceChildren(layer.canvas)} style={{ opacity: markOpacity }} />
        {start && pointer && tool === 'box' && <Box from={start} to={pointer} zoom={zoom} />}
        {keys.box && <Box {...keys.box} zoom={zoom} />}
        {pointer && tool !== 'box' && (
          <i
            className="mark-ring"
            style={{ width: brush, height: brush, translate: `${pointer.x * zoom}px ${pointer.y * zoom}px` }}
          />
        )}
      </div>
      <p className="mark-keys" aria-hidden>
        {hint}
      </p>
      <p className="only-spoken" role="status">
        {keys.said}
      </p>
    </div>
  )
}

/** The picture in just the size that is seen: scaling a large one again with every stroke would make the pen lag. */
function PictureCanvas({ picture, zoom }: { picture: ImageBitmap; zoom: number }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d')
    if (!context) return
    // In pixels of the device, to stay sharp: a picture 4000 wide at a zoom of 0.25 and a ratio of
    // 2 gets a canvas 2000 wide.
    const scale = zoom * window.devicePixelRatio
    const width = Math.round(picture.width * scale)
    const height = Math.round(picture.height * scale)
    Object.assign(context.canvas, { width, height })
    // Has to follow the new size, because resizing a canvas resets its context.
    context.imageSmoothingQuality = 'high'
    context.drawImage(picture, 0, 0, width, height)
  }, [picture, zoom])
  return <canvas ref={canvas} />
}

/**
 * The corners may come in any order. Colour and opacity are those of finished marks, so the
 * preview looks like the result.
 */
function Box({ from, to, zoom }: { from: Point; to: Point; zoom: number }) {
  const { x, y, width, height } = boxBetween(from, to)
  return (
    <i
      style={{
        left: x * zoom,
        top: y * zoom,
        width: width * zoom,
        height: height * zoom,
        background: markColor,
        opacity: markOpacity,
      }}
    />
  )
}

/** Where the pointer was, in pixels of the picture: several places between two drawings of the window. */
function pointsOf({ nativeEvent, currentTarget }: PointerEvent, layer: MarkLayer): Point[] {
  // Measured anew for each event, so it holds wherever the picture stands. 300px into a box 600px
  // wide is x = 600 on a picture 1200 wide. Points outside the picture aren't clamped.
  const { left, top, width, height } = currentTarget.getBoundingClientRect()
  // Can be empty, as for a release; then the event itself is the one point, so the list has at
  // least one.
  const between = nativeEvent.getCoalescedEvents()
  return (between.length > 0 ? between : [nativeEvent]).map(({ clientX, clientY }) => ({
    x: ((clientX - left) / width) * layer.width,
    y: ((clientY - top) / height) * layer.height,
  }))
}

/**
 * Px left free in each direction, both sides together.
 */
const aroundPicture = 24
/**
 * Small pictures are enlarged no further than this.
 */
const mostZoom = 1.5

/** The zoom at which the whole picture can be seen. */
function useZoom(stage: RefObject<HTMLElement | null>, layer: MarkLayer): number {
  // 0 is never painted: the layout effect measures before the browser paints.
  const [zoom, setZoom] = useState(0)
  useLayoutEffect(() => {
    const box = stage.current
    if (!box) return
    const measure = () => {
      const across = (box.clientWidth - aroundPicture) / layer.width
      const down = (box.clientHeight - aroundPicture) / layer.height
      // The tighter direction decides. A stage of 1024 by 624 and a picture of 2000 by 1000 allow
      // 0.5 across and 0.6 down, so the zoom is 0.5. A stage smaller than the margin gives 0
      // instead of a negative zoom.
      const fitting = Math.max(0, Math.min(across, down, mostZoom))
      setZoom(fitting)
      // Gives the marks the same resolution as the picture's canvas, and draws them all again.
      layer.scaleTo(fitting * window.devicePixelRatio)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(box)
    // With a new layer the effect runs again; the old observer would go on scaling the former one.
    return () => observer.disconnect()
  }, [stage, layer])
  return zoom
}
