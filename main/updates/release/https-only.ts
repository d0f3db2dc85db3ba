import type { Net } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'

/** Version, address and hash come from one unsigned file: whoever could change it on its way could run anything here. */
export function httpsOnly(fetch: Net['fetch']): Net['fetch'] {
  return async (first, options) => {
    let url = new URL(first)
    for (let redirects = 0; ; redirects++) {
      if (url.protocol !== 'https:') throw new Error(translate('更新只从 https 地址下载：{0}', url.origin))
      const response = await fetch(url.href, { ...options, redirect: 'manual' })
      const next = response.status >= 300 && response.status < 400 && response.headers.get('location')
      if (!next || redirects === 10) return response
      await response.body?.cancel()
      url = new URL(next, url)
    }
  }
}
