/** Pages of search results with the markup of the real ones. What is searched for decides what they hold. */
export const resultPages: Record<string, (query: URLSearchParams, site: string) => string> = {
  '/bing': (query, site) => page(bing(query.get('q') ?? '', site)),
  '/ddg': (query, site) => page(ddg(query.get('q') ?? '', site)),
  '/baidu': (query, site) => page(baidu(query.get('wd') ?? '', site)),
}

/**
 * Puts the body in as it is, so the functions below have to hand over finished markup.
 */
const page = (body: string) => `<!doctype html><html><head><title>Search</title></head><body>${body}</body></html>`

/** Words of the query that an engine finds nothing for. */
const isBarren = (query: string, engine: string) => query.includes(`no-${engine}`)

/**
 * Of the entries in the list, one is an ad, one has an empty heading and one only turns pages. The
 * other three lead to two addresses, because "/late" comes twice.
 */
function bing(query: string, site: string): string {
  // Only the word for this engine empties its page: with "no-bing" in the query, the other two
  // still find something.
  if (isBarren(query, 'bing')) return '<main><ol id="b_results"><li class="b_no"><h1>No results</h1></li></ol></main>'
  // The heading's link hides the address in its `u` parameter, as base64url after "a1". Whoever
  // reads the page has to decode it to arrive at "/article".
  const target = Buffer.from(`${site}/article`).toString('base64url')
  return `<main aria-label="Search Results"><ol id="b_results">
    <li class="b_ad"><ul><li><h2><a href="${site}/ad">Cheap lamps</a></h2></li></ul></li>
    <li class="b_algo" data-id><div class="b_tpcn"><a class="tilk" href="${site}/article">practice.test</a></div>
      <h2><a target="_blank" href="https://www.bing.com/ck/a?!&&p=1f2e&ptn=3&u=a1${target}&ntb=1"><strong>Lighthouses</strong> of the north</a></h2>
      <div class="b_caption"><p class="b_lineclamp2"><span class="news_dt">May 3, 2024</span>&nbsp;· Granite towers and their lamps.</p></div></li>
    <li class="b_algo"><h2><a href="${site}/late">Late news</a></h2><p class="b_lineclamp4 b_algoSlug">What happened after dark.</p></li>
    <li class="b_algo"><h2><a href="${site}/late">Late news again</a></h2></li>
    <li class="b_algo"><h2></h2></li>
    <li class="b_pag"><nav><a href="/search?first=11">2</a></nav></li></ol></main>`
}

/**
 * Three results, of which only the last is real. The first ad is marked by its class; the second
 * looks like a web result and gives itself away only by its "y.js" address.
 */
function ddg(query: string, site: string): string {
  if (isBarren(query, 'ddg')) return '<div class="no-results">No results.</div>'
  // Encoding keeps the target's own "&" inside `uddg`: "?a=1&b=2" becomes "%3Fa%3D1%26b%3D2".
  // Without it, `b` would be read as a parameter of the redirect.
  const link = (target: string) => `//duckduckgo.com/l/?uddg=${encodeURIComponent(target)}&amp;rut=5c1a`
  return `<div class="serp__results"><div id="links" class="results">
    <div class="result results_links result--ad"><h2 class="result__title"><a class="result__a" href="https://duckduckgo.com/y.js?ad_domain=a.test">Ad</a></h2></div>
    <div class="result results_links web-result"><div class="links_main"><h2 class="result__title"><a class="result__a" href="https://duckduckgo.com/y.js?ad_domain=b.test">Hidden ad</a></h2></div></div>
    <div class="result results_links results_links_deep web-result"><div class="links_main links_deep result__body">
      <h2 class="result__title"><a rel="nofollow" class="result__a" href="${link(`${site}/article?a=1&b=2`)}">Lighthouses</a></h2>
      <a class="result__snippet" href="${link(`${site}/article`)}">Granite <b>towers</b>.</a></div></div></div></div>`
}

/**
 * The links lead through a redirect, so a result's own address stands only in `mu`. Two entries
 * are ads, one marked by an attribute and one just by the word "广告". Two more lead back to the
 * search itself, one with a placeholder in `mu` and one without any. That leaves "/article" and
 * "/late".
 */
function baidu(query: string, site: string): string {
  if (isBarren(query, 'baidu')) return '<div class="content_none">抱歉没有找到</div>'
  // The two real results differ on purpose in form: the first has its summary in a span with a
  // class of its own, the last in a bare paragraph that begins with the title again.
  return `<div id="content_left">
    <div class="result c-container" mu="${site}/tuiguang"><h3><a href="/link?url=1">灯塔特价</a></h3><div data-tuiguang="1"></div></div>
    <div class="result c-container" mu="${site}/ad"><h3><a href="/link?url=2">灯塔旅游</a></h3><span>某公司</span> <span>广告</span></div>
    <div class="result c-container xpath-log new-pmd" mu="${site}/article" id="1" srcid="1599"><div><h3 class="c-title t t tts-title"><a href="http://www.baidu.com/link?url=Ab3" target="_blank"><em>灯塔</em>的历史</a></h3>
      <div class="c-row"><span class="content-right_8Zs40">花岗岩建成的灯塔。</span></div></div></div>
    <div class="result-op c-container" mu="http://nourl.ubs.baidu.com/1"><h3><a href="https://www.baidu.com/s?wd=灯塔">其他人还在搜</a></h3></div>
    <div class="result-op c-container"><h3><a href="https://www.baidu.com/s?tn=news&wd=灯塔">最新资讯</a></h3></div>
    <div class="result c-container" mu="${site}/late"><h3><a href="http://www.baidu.com/link?url=Cd4">晚间新闻</a></h3><p>晚间新闻 灯塔 亮了。</p></div></div>`
}
