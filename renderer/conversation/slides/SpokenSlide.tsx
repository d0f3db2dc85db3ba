import { translate } from '../../../shared/texts/translate'
import { useLoaded } from '../../content/use-loaded'
import { askReader } from '../../documents'
import { ipcClient } from '../../state'

/** What is written on a slide of a deck, for whoever listens to the window: its picture says nothing. */
export function SpokenSlide({ src, number }: { src: string; number: number }) {
  const { value: slides } = useLoaded(() => readSlides(src), src)
  return (
    <div className="only-spoken" role="status">
      {slides && (
        <div key={number}>
          <p>{translate('第 {0} 页', number)}</p>
          {slides[number - 1]?.lines.map((line, i) => (
            <p key={i}>{line}</p>
          ))}
        </div>
      )}
    </div>
  )
}

async function readSlides(src: string) {
  const response = await fetch(ipcClient.loadable(src))
  return askReader('slides', [new Uint8Array(await response.arrayBuffer())])
}
