import { useMemo } from 'react'
import { translate } from '../../../shared/texts/translate'
import { FileIcon } from '../../kit/icons'
import { LogoIcon } from '../../kit/logo/SparkLogo'
import { ipcClient, useStore } from '../../state'
import { PanelNote } from '../panel/PanelNote'
import { useLoaded } from '../use-loaded'
import './WebPage.css'

interface ShownPage {
  html: string
  hasScripts: boolean
}

/** A page as it looks, with the pictures and styles of its folder. It runs nothing, and loads nothing from the web. */
export function WebPage({ html, path }: { html: string; path: string }) {
  const page = useMemo(() => safePage(html), [html])
  return page ? (
    <SafePage page={page} path={path} />
  ) : (
    <PanelNote icon={FileIcon}>{translate('页面太复杂，画不出来')}</PanelNote>
  )
}

function SafePage({ page, path }: { page: ShownPage; path: string }) {
  const preview = useStore(state => state.preview) // another record each time files may have changed, its styles too
  const { value: address, error } = useLoaded(() => ipcClient.showPage(page.html, path), page, path, preview)
  if (error) return <PanelNote icon={FileIcon}>{error}</PanelNote>
  return (
    <div className="web-page">
      {page.hasScripts && <p>{translate('这里不运行网页里的脚本。要看完整的效果，用浏览器打开它')}</p>}
      {address ? (
        <iframe
          title={translate('预览')}
          src={ipcClient.loadable(address)}
          sandbox="allow-popups allow-popups-to-escape-sandbox"
        />
      ) : (
        <LogoIcon size={26} spin />
      )}
    </div>
  )
}

/**
 * The main process sees to what it may load. But a browser greets other servers before it asks whether it may load from
 * them. Other pages of the folder can't be gone to.
 */
function safePage(html: string): ShownPage | null {
  const page = readPage(html)
  if (!page) return null
  for (const link of page.querySelectorAll('link')) if (link.rel.toLowerCase() !== 'stylesheet') link.remove()
  for (const base of page.querySelectorAll('base')) base.remove()
  const hasScripts = runsOrLoads(page)
  for (const link of page.querySelectorAll('a, area')) {
    for (const name of ['href', 'xlink:href']) {
      const address = link.getAttribute(name)
      if (address === null) continue
      if (/^https?:/i.test(address)) link.setAttribute('target', '_blank')
      else if (!/^(?:#|mailto:)/i.test(address)) link.setAttribute(name, '#')
    }
  }
  return { html: `${page.doctype ? '<!doctype html>' : ''}${page.documentElement.outerHTML}`, hasScripts }
}

const deepest = 2000
/** Their ends may be left away, or they have none. */
const endless =
  /^(?:p|li|d[dt]|t[dhr]|thead|tbody|tfoot|option|r[bpt]|col|area|base|br|embed|hr|img|input|link|meta|param|source|track|wbr|path)$/i

/** Null for one whose elements lie in each other by the thousand: it takes a browser minutes to read, and the window stands still. */
function readPage(html: string): Document | null {
  const tags = /<(\/?)([a-z][\w-]*)/gi
  let depth = 0
  for (let tag = tags.exec(html); tag; tag = tags.exec(html)) {
    const [, end, name = ''] = tag
    if (endless.test(name)) continue
    depth = Math.max(0, depth + (end ? -1 : 1))
    if (depth > deepest) return null
    if (end || !/^(?:script|style)$/i.test(name)) continue
    const ends = new RegExp(`</${name}`, 'gi') // what stands within is no page
    ends.lastIndex = tags.lastIndex
    if (!ends.test(html)) break
    tags.lastIndex = ends.lastIndex - name.length - 2
  }
  return new DOMParser().parseFromString(html, 'text/html')
}

/** Whether it may look quite different in a browser, where its scripts run and its frames load, or can't be shown at all. */
export function isAlive(html: string): boolean {
  const page = readPage(html)
  return !page || runsOrLoads(page)
}

function runsOrLoads(page: Document): boolean {
  return (
    page.querySelector('script, iframe, frame, object, embed, meta[http-equiv=refresh]') !== null ||
    [...page.querySelectorAll('*')].some(({ attributes }) => [...attributes].some(({ name }) => /^on/i.test(name)))
  )
}
