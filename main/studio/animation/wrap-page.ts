import virtualClockScript from '../page/virtual-clock?bundle'

/** The model's page with our clock in front of all its scripts. It may be no more than a piece of HTML. */
export function wrapAnimationPage(html: string, transparent: boolean): string {
  const style = `html,body{margin:0;overflow:hidden${transparent ? ';background:transparent' : ''}}`
  const ours = `<script>${virtualClockScript}</script><style>${style}</style>`
  const given = html.trim()
  const page = startTag('html|body|head').test(given)
    ? given
    : `<!doctype html><html><head><meta charset="utf-8"></head><body>${given}</body></html>`
  if (startTag('head').test(page)) return page.replace(startTag('head'), tag => tag + ours)
  if (startTag('html').test(page)) return page.replace(startTag('html'), tag => `${tag}<head>${ours}</head>`)
  return page.replace(/^(<!doctype[^>]*>)?/i, doctype => doctype + ours) // a doctype counts only at the very start
}

function startTag(names: string): RegExp {
  return new RegExp(`<(?:${names})(?:\\s[^>]*)?>`, 'i')
}
