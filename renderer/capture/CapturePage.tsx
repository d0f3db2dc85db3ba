/*
 * Draws the layer on which part of a frozen screen picture is chosen: first a shade with a hint,
 * then the selection with its handles and size, and the toolbar once no drag is under way.
 * `useChoosing` owns the selection, drag and pointer, and the page derives from them what is
 * visible. `useShowing` separately reports the first paint and then fetches the pixels.
 */
import { useEffect, useState } from 'react'
import type { RawPixels } from '../../shared/capture'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { TooltipLayer } from '../kit/layers/TooltipLayer'
import { bridge } from './bridge'
import { Magnifier } from './Magnifier'
import { Placed } from './Placed'
import { labelPlace } from './places'
import { handles } from './selection'
import { Toolbar } from './Toolbar'
import { useChoosing } from './use-choosing'
import './CapturePage.css'

/** Lies over the frozen picture of one display. */
export function CapturePage({ picture, onMac }: { picture: HTMLImageElement; onMac: boolean }) {
  const { page, selection, drag, pointer, finishing, finish } = useChoosing()
  const { shown, pixels } = useShowing()
  // Picture pixels per page pixel: 3840 over a page 1920 wide gives 2, so a selection of 100 × 50
  // is labelled 200 × 100. A picture without width falls back to 1.
  const ratio = picture.naturalWidth / page.w || 1
  // Needed while an edge is being placed, so before there is a selection and during drags other
  // than moving it whole.
  const magnifying = drag ? drag.mode !== 'move' : !selection
  return (
    <main className={classNames('capture', shown && 'shown', finishing && 'finishing')} data-drag={drag?.mode}>
      {selection ? (
        <>
          <div
            className="capture-box"
            style={{ left: selection.x, top: selection.y, width: selection.w, height: selection.h }}
          >
            {handles.map(handle => (
              <span key={handle} data-handle={handle} />
            ))}
          </div>
          <Placed className="capture-size num" place={size => labelPlace(selection, size, page)}>
            {`${Math.round(selection.w * ratio)} × ${Math.round(selection.h * ratio)}`}
          </Placed>
          {!drag && selection.w > 2 && selection.h > 2 && <Toolbar {...{ selection, page, onMac }} onFinish={finish} />}
        </>
      ) : (
        <>
          <div className="capture-shade" />
          <h1 className="capture-hint">{translate('拖动选择区域 · 单击截取整个屏幕 · Esc 退出')}</h1>
        </>
      )}
      {pointer && magnifying && <Magnifier {...{ pointer, ratio, page, picture, pixels }} />}
      <TooltipLayer />
    </main>
  )
}

/** Says when the page can be shown. The pixels for the magnifier are many, and are fetched after that. */
function useShowing() {
  const [shown, setShown] = useState(false)
  const [pixels, setPixels] = useState<RawPixels | null>(null)
  useEffect(() => {
    // A frame callback runs before its frame is painted, so the second one shows that the first
    // frame is through. Whichever of frames and timeout comes first resolves the promise; the
    // other then has no effect.
    const painted = new Promise(resolve => {
      requestAnimationFrame(() => requestAnimationFrame(resolve))
      setTimeout(resolve, 200) // a window that nobody sees may get no frames
    })
    void painted.then(() => {
      bridge.shown()
      setShown(true)
      // If the fetch fails, `pixels` simply stays null, as it is until the pixels arrive.
      setTimeout(() => bridge.pixels().then(setPixels, () => {}), 30) // the JPEG's colours will do
    })
  }, [])
  return { shown, pixels }
}
