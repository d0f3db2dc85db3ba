/*
 * Turns a chat turn into the web tools that a model is offered, and runs their calls. `offer`
 * decides per turn on the definitions, and returns null when the request has no tools; `run` joins
 * the shared reader and cache with the turn's signal and settings into a context for `runWebTool`.
 * Pages go through `getPage`, which checks addresses before and after reading.
 */
import type { ToolFamily, ToolRun, Turn } from '../chat'
import { type LocalModels, refused, serverWebTools } from '../models'
import type { Program } from '../shell'
import { pageReaderFor } from './notes/page-reader'
import { pageRule } from './page-rule'
import { readWebPage } from './reading/read-web-page'
import { runWebTool, webToolNames } from './run-web-tool'
import { searchWeb } from './search/search-web'
import type { Web } from './setup'
import type { WebToolContext } from './web-tool'
import { webToolDefs } from './web-tool-defs'

/** Searching the web and reading its pages. */
export function webTools(program: Program, web: Web, local: LocalModels): ToolFamily {
  return {
    owns: name => webToolNames.includes(name),
    offer(turn) {
      const { request, settings, reading } = turn
      if (!request.tools) return null
      web.nearby.listen(turn)
      const reader = pageReaderFor(turn, local, program)
      const results = settings.webSearch.maxResults || 6
      // Without a `sub`, the comparison is `undefined !== false`, so `mayChange` alone decides;
      // only a `sub` that says no to `more_tools` takes the browser away.
      const browser = turn.mayChange && turn.sub?.allows('more_tools') !== false
      const options = { notes: reader !== null, full: reading.full, results, browser }
      return {
        tools: serviceSearches(turn) ? serverWebTools(reading.full) : webToolDefs(options),
        guidance: { web: pageRule },
        run(call) {
          if (call.name === 'web_search') reader?.warm() // pages will follow
          return runWebTool(call, { ...contextOf(program, web, turn, call), reader, show: meta => call.show(meta) })
        },
        together: webToolNames,
      }
    },
  }
}

/** The user prefers the service's own search, and the service has one. */
function serviceSearches({ style, settings, request }: Turn): boolean {
  return style === 'anthropic' && settings.webSearch.anthropicServer === true && !refused.serverTools.at(request)
}

function contextOf(
  { platform }: Program,
  { reader, cache, nearby }: Web,
  turn: Turn,
  call: ToolRun,
): Omit<WebToolContext, 'reader' | 'show'> {
  const { signal, reading, settings } = turn
  const roads = { fetch: platform.net.fetch, reader }
  return {
    settings: settings.webSearch,
    reading,
    signal,
    search: search => searchWeb(search, roads),
    async getPage(address) {
      // Asked before anything is loaded. Text that is no URL skips this check and is left to the
      // lookup and `readWebPage`.
      if (URL.canParse(address)) await nearby.assertOpen([{ address }], turn, call)
      const readDoc = (name: string, bytes: Uint8Array) => turn.readDocument(name, bytes)
      const known = cache.cachedPage(address)
      const page = known ?? (await readWebPage(address, { ...roads, readDoc, signal }))
      page.sources ??= [{ address: page.url }]
      await nearby.assertOpen(page.sources, turn, call) // the address may have led there
      // Stored only after the second check, so a refused page does not enter the cache here; a
      // cached one is checked again for this turn.
      if (!known) cache.cachePage(address, page, turn.convId)
      return page
    },
  }
}
