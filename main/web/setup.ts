import { join } from 'node:path'
import { webRequests } from '../../shared/channels/web'
import type { WebPage } from '../../shared/workspace'
import { describeRequestError } from '../models'
import { answerRequests, type Program } from '../shell'
import type { Nearby } from './nearby'
import { HiddenReader } from './reading/hidden-reader'
import { PageCache } from './reading/page-cache'

/** What all searching and reading shares. */
export interface Web {
  reader: HiddenReader
  cache: PageCache
  nearby: Nearby
  /** For pages that a model service has read by itself. */
  keepPage(page: WebPage, convId: string): void
}

const pruneAfterMs = 30_000
const longestWords = 2000

export function setup({ platform, dataDir, conversations }: Program, nearby: Nearby): Web {
  const reader = new HiddenReader(platform.hidden)
  const cache = new PageCache(join(dataDir, 'cache/pages'))
  // A service can say anything of a page: what it tells serves the check of quotes alone, and only where we know no better.
  const told = new PageCache(join(dataDir, 'cache/pages-told'))
  conversations.onDelete(convId => {
    for (const one of [cache, told]) void one.drop(convId)
  })
  answerRequests(platform.channels, webRequests, {
    testSearch: async (_, query, settings) => {
      const { searchWeb } = await import('./search/search-web')
      const search = searchWeb({ query, settings, fallback: false }, { fetch: platform.net.fetch, reader })
      return (await search.catch(fail)).hits
    },
    async passage(_, address, claim, quote) {
      const { findPassage } = await import('./passages/find-passage')
      const page = cache.cachedPageAnyAge(address) ?? told.cachedPageAnyAge(address)
      return page && findPassage(page, claim.slice(0, longestWords), quote.slice(0, longestWords))
    },
  })
  setTimeout(() => {
    for (const one of [cache, told]) void one.prunePageCache()
  }, pruneAfterMs).unref()
  return { reader, cache, nearby, keepPage: (page, convId) => told.cachePage(page.url, page, convId) }
}

function fail(error: unknown): never {
  throw new Error(describeRequestError(error))
}
