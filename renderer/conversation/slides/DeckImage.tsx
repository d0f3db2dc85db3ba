import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { classNames } from '../../kit/class-names'
import { ipcClient } from '../../state'

interface Layer {
  src: string
  key: number
  /** The layer's picture is there. */
  shown: boolean
}

/** The fade takes a little less. */
const fadeMs = 340

/** A picture that the next one fades in over, so that nothing blank ever shows between them. */
export function DeckImage({ src }: { src: string }) {
  const [layers, setLayers] = useState<Layer[]>([{ src, key: 0, shown: true }])
  const top = layers.at(-1)
  if (top?.src !== src) {
    const below = layers.findLast(({ shown }) => shown)
    setLayers([...(below ? [below] : []), { src, key: (top?.key ?? 0) + 1, shown: false }])
  }
  const newest = useRef<HTMLImageElement>(null)
  const key = top?.key ?? 0
  useLayoutEffect(() => {
    if (key === 0 || !newest.current?.complete) return
    const frame = requestAnimationFrame(() => setLayers(withShown(key))) // the fade needs a state to start from
    return () => cancelAnimationFrame(frame)
  }, [key])

  const done = layers.length > 1 && top?.shown === true
  useEffect(() => {
    if (!done) return
    const timer = setTimeout(() => setLayers(now => now.slice(-1)), fadeMs)
    return () => clearTimeout(timer)
  }, [done])

  return (
    <span className="deck-image">
      {layers.map((layer, i) => (
        <img
          key={layer.key}
          ref={layer === top ? newest : undefined}
          className={classNames(layer.shown && 'shown', i < layers.length - 1 && 'under')}
          src={ipcClient.loadable(layer.src)}
          alt=""
          draggable={false}
          onLoad={() => setLayers(withShown(layer.key))}
        />
      ))}
    </span>
  )
}

function withShown(key: number): (layers: Layer[]) => Layer[] {
  return layers => layers.map(layer => (layer.key === key ? { ...layer, shown: true } : layer))
}
