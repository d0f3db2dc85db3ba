import { rm } from 'node:fs/promises'
import { isWebAddress, originOf, urlHost } from '../../../shared/basics/addresses'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { markdownMediaSources } from '../../../shared/media/media-markdown'
import { translate } from '../../../shared/texts/translate'
import { isAccountRelay } from '../../account'
import { authHeaders, describeRequestError, errorMessage, HttpError } from '../../models'
import {
  type Download,
  DownloadRefused,
  DownloadStalled,
  DownloadUnwanted,
  downloadWithResume,
  fetchFor,
  log,
} from '../../shell'
import type { MediaTask } from '../services'
import type { Service } from './call-service'
import { ResultGone, ResultRefused, ResultUnreached } from './errors'
import { downloading } from './polling'

type Kind = 'image' | 'video'

const largest = 1024 ** 3
/** Anything shorter is an error in few words. */
const smallest = 1001

/** Who has made the result. Its headers go to addresses of its own origin only. */
export interface Maker {
  baseURL: string
  headers: Record<string, string>
}

export function makerOf(service: Service): Maker {
  return { baseURL: service.baseURL, headers: authHeaders(service) }
}

/**
 * Brings a result from the address that the service named, and answers the stored file's. One that is too large to be
 * kept stays there. Throws `ResultUnreached` where only the line is at fault, and `ResultRefused` for all else.
 */
export async function fetchResult(making: MediaTask, maker: Maker, kind: Kind, url: string): Promise<string> {
  const { sink, signal } = making
  if (!isWebAddress(url)) {
    const [src] = markdownMediaSources(await sink.toMarkdown(url))
    return src ?? Promise.reject(refusedResult())
  }
  // The account's relay has its own copy of a video, which is nearer than more tries.
  const hasCopy = kind === 'video' && isAccountRelay(maker.baseURL)
  const failure = await download(making, maker, kind, url, hasCopy ? 2 : 4).catch((error: Error) => error)
  if (typeof failure === 'string') return failure
  signal.throwIfAborted()
  log('video: from', urlHost(url), 'failed:', errorMessage(failure))
  if (failure instanceof ResultRefused) failure.url = url
  // A signed address may take no key beside its signature: then it is asked once more, without one.
  if (hasCopy || (failure instanceof ResultGone && failure.status !== 400)) throw failure
  const stored = await sink.fetchRemote(url, maker.baseURL)
  signal.throwIfAborted()
  if (stored) return attachmentUrl(stored)
  if (failure instanceof ResultRefused && !isOverloaded(failure)) throw failure
  if (failure instanceof DownloadUnwanted) return url
  throw new ResultUnreached(url)
}

/** The service's own copy of a video: the last resort. */
export function fetchVideoContent(making: MediaTask, maker: Maker, url: string): Promise<string> {
  return download(making, maker, 'video', url, 8).catch(error => {
    throw error instanceof DownloadUnwanted ? refusedResult() : error
  })
}

/** Drafts of running downloads: a service may give two jobs the same address. */
const growing = new Set<string>()

async function download(making: MediaTask, maker: Maker, kind: Kind, url: string, tries: number): Promise<string> {
  const { workshop, sink, signal, progress } = making
  const named = workshop.attachments.draftPath(url)
  const path = growing.has(named) ? workshop.attachments.draftPath() : named
  growing.add(path)
  const fetch = fetchFor(maker.baseURL, workshop.platform.net)
  const stallMs = Number(process.env.TAVRIN_VIDEO_STALL_MS) || 45_000
  try {
    const fetching: Download = {
      url,
      path,
      signal,
      tries,
      stallMs,
      largest,
      headers: originOf(url) === originOf(maker.baseURL) ? maker.headers : {},
      unwantedTypes: /^(text\/(html|xml)|application\/(json|xml))/i,
      onProgress: (got, total) =>
        progress(downloading(kind, total ? Math.min(99, Math.floor((100 * got) / total)) : undefined)),
      onBreak(error, got) {
        const reason = error instanceof DownloadStalled ? `nothing for ${stallMs / 1000} s` : error.message
        log('video: fetching it stopped at', `${(got / 1024 ** 2).toFixed(1)} MB:`, reason, '— carrying on')
      },
    }
    const length = await sink.withRoom(() => downloadWithResume({ fetch }, fetching))
    const [src] =
      length < smallest ? [] : markdownMediaSources(await sink.keepDraft(path, '', kind === 'video' ? 'mp4' : 'png'))
    if (src) return src
  } catch (error) {
    if (error instanceof DownloadRefused) throw refusedResult(error)
    throw error instanceof DownloadUnwanted && error.why === 'type' ? refusedResult() : error
  } finally {
    await rm(path, { force: true })
    growing.delete(path)
  }
  throw new ResultRefused(0, '', translate('结果下载失败'))
}

/** Without a reason there is an error page. An address that has expired is refused in many ways. */
function refusedResult(refusal?: DownloadRefused): ResultRefused {
  if (!refusal) return new ResultGone(0, '', translate('结果下载失败'))
  const { status, body } = refusal
  const message = translate('结果下载失败：{0}', describeRequestError(new HttpError(status, body)))
  const mayCome = isOverloaded(refusal) || [401, 402].includes(status)
  return new (mayCome ? ResultRefused : ResultGone)(status, body, message)
}

/** Like a line that broke: it says nothing of the result. */
function isOverloaded({ status }: { status: number }): boolean {
  return status >= 500 || [408, 425, 429].includes(status)
}
