import layer from './in-page/index?bundle'

const scriptOf = (call: string) => `(() => { ${layer}\nreturn layer.${call} })()`

/** Answers a `PageText` or null. */
export const pageTextScript = scriptOf('pageText()')

/** Each answers a list of `SearchHit`. */
export const bingResultScript = scriptOf('searchResults("bing")')
export const ddgResultScript = scriptOf('searchResults("ddg")')
export const baiduResultScript = scriptOf('searchResults("baidu")')
