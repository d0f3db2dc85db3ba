import { useState } from 'react'
import { fnvNumber } from '../../../shared/basics/hash'
import { classNames } from '../../kit/class-names'
import { ipcClient } from '../../state'
import './steps.css'

/** Whether a site has an icon of its own, as far as the page has seen. */
const faviconCache = new Map<string, boolean>()

/** A site's icon, and its first letter on a colour of its own until that has come or when there is none. */
export function SiteIcon({ domain }: { domain: string }) {
  const [, redraw] = useState(0)
  if (!domain) return <span className="site-ic empty" />
  const found = faviconCache.get(domain)
  const settle = (there: boolean) => {
    faviconCache.set(domain, there)
    redraw(count => count + 1)
  }
  return (
    <span className={classNames('site-ic', found && 'found')} style={{ background: found ? '' : siteColor(domain) }}>
      {!found &&
        domain
          .replace(/^www\./, '')
          .charAt(0)
          .toUpperCase()}
      {found !== false && (
        <img
          key={domain}
          src={ipcClient.loadable(`zivel-icon://${domain}/`)}
          alt=""
          draggable={false}
          decoding="async"
          // A site without an icon is answered with a single pixel.
          onLoad={event => found === undefined && settle(event.currentTarget.naturalWidth > 1)}
          onError={() => settle(false)}
        />
      )}
    </span>
  )
}

function siteColor(domain: string): string {
  return `hsl(${fnvNumber(domain) % 360} 42% 50%)`
}
