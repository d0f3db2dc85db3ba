import { useMemo } from 'react'
import { translate } from '../../shared/texts/translate'
import { PanelNote } from '../content/PanelNote'
import { useLoaded } from '../content/use-loaded'
import { decodeText } from '../documents/plain-text'
import { FileIcon } from '../kit/icons'
import { ipcClient } from '../state'
import { PreviewSpinner } from './PreviewSpinner'
import './WebPage.css'

/** Letters for Word are web pages too; so are tables that some sites offer for Excel. */
export function isWebPage(extension: string, text: string): boolean {
  return /^x?html?$/.test(extension) || (/^(?:doc|xls)$/.test(extension) && /^\s*</.test(text))
}

/** A page as it looks, with the pictures and styles of its folder. It runs nothing, and loads nothing from the web. */
export function WebPage({ bytes, path }: { bytes: Uint8Array; path: string }) {
  const page = useMemo(() => safePage(decodeText(bytes)), [bytes])
  const { value: address, error } = useLoaded(() => ipcClient.showPage(page.html, path), page, path)
  if (error) return <PanelNote icon={FileIcon}>{error}</PanelNote>
  if (!address) return <PreviewSpinner />
  return (
    <div className="pv-web">
      {page.hasScripts && (
        <p className="pv-hint">{translate('这里不运行网页里的脚本。要看完整的效果，用浏览器打开它')}</p>
      )}
      <iframe
        title={translate('预览')}
        src={ipcClient.loadable(address)}
        sandbox="allow-popups allow-popups-to-escape-sandbox"
      />
    </div>
  )
}

/**
 * The main process sees to what it may load. But a browser greets other servers before it asks whether it may load from
 * them. Other pages of the folder can't be gone to.
 */
function safePage(html: string): { html: string; hasScripts: boolean } {
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const link of page.querySelectorAll('link')) if (link.rel.toLowerCase() !== 'stylesheet') link.remove()
  for (const base of page.querySelectorAll('base')) base.remove()
  for (const link of page.querySelectorAll('a[href]')) {
    const address = link.getAttribute('href') ?? ''
    if (/^https?:/i.test(address)) link.setAttribute('target', '_blank')
    else if (!/^(?:#|mailto:)/i.test(address)) link.setAttribute('href', '#')
  }
  const hasScripts = page.querySelector('script') !== null
  return { html: `${page.doctype ? '<!doctype html>' : ''}${page.documentElement.outerHTML}`, hasScripts }
}
