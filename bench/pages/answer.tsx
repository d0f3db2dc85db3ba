/*
 * Draws a growing answer in a page, with our Markdown component or with react-markdown, as the
 * `who` parameter of the address decides. The measuring side drives it through `window.grow`,
 * which hands the text to the mounted component and waits until it has been drawn.
 */
import '../../renderer/kit/styles/base.css'
import { type FC, useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import ReactMarkdown from 'react-markdown'
import rehypeKatex from 'rehype-katex'
import remarkGfm from 'remark-gfm'
import remarkMath from 'remark-math'
import { pageBridge } from '../../tests/page-bridge'

/** Shows a growing text, drawn by us or by react-markdown. `grow` comes back when the frame with the new text is done. */
const contestants: Record<string, () => Promise<FC<{ text: string }>>> = {
  async ours() {
    // The bridge has to be in `window` before our component's modules run. That is why they are
    // imported here and not at the top, where they would run first.
    Object.assign(window, { zivel: pageBridge({}).bridge })
    const { Markdown } = await import('../../renderer/content/markdown/Markdown')
    return ({ text }) => <Markdown text={text} streaming idPrefix="bench" />
  },
  async theirs() {
    return ({ text }) => (
      <div className="md">
        <ReactMarkdown remarkPlugins={[remarkGfm, remarkMath]} rehypePlugins={[rehypeKatex]}>
          {text}
        </ReactMarkdown>
      </div>
    )
  },
}

const frame = () => new Promise(resolve => requestAnimationFrame(resolve))

const who = new URLSearchParams(location.search).get('who') ?? 'ours'
const Text = await contestants[who]?.()
let show = (_text: string) => {}

function Page() {
  const [text, setText] = useState('')
  // Hands the setter out of the component, so that `grow` can change the text from outside React.
  // Until the first render `show` does nothing.
  show = setText
  return Text ? <Text text={text} /> : null
}

createRoot(document.getElementById('root') ?? document.body).render(<Page />)

declare global {
  interface Window {
    grow(text: string): Promise<void>
  }
}
window.grow = async text => {
  // Renders and commits at once; otherwise React could put the update off beyond the frames
  // awaited below.
  flushSync(() => show(text))
  // The first callback runs before the frame with the new text is painted, the second one only in
  // the frame after it. One wait alone would leave out layout and paint.
  await frame()
  await frame()
}
