import { rm } from 'node:fs/promises'
import { isWebAddress, originOf, urlHost } from '../../../shared/addresses'
import { attachmentUrl } from '../../../shared/conversation'
import { markdownMediaSources } from '../../../shared/media/media-markdown'
import { translate } from '../../../shared/texts/translate'
import { isAccountRelay } from '../../account'
import { authHeaders, errorMessage, HttpError } from '../../models'
import { type Download, DownloadRefused, DownloadStalled, DownloadUnwanted, downloadWithResume, log } from '../../shell'
import type { Making } from '../services'
import type { Service } from './call-service'
import { type MediaApiError, ResultGone } from './errors'
import { downloading } from './polling'

type Kind = 'image' | 'video'

const largest = 1024 ** 3
/** Anything shorter is an error in few words. */
const smallest = 1001

/**
 * Brings a result from the address that the service named, and answers the stored file's. Where only the line is at
 * fault, the answer is the address itself, which may work later. Null: there is no medium there.
 */
export async function fetchResult(making: Making, service: Service, kind: Kind, url: string): Promise<string | null> {
  const { sink, signal } = making
  if (!isWebAddress(url)) return markdownMediaSources(await sink.toMarkdown(url))[0] ?? null
  // The account's relay has its own copy of a video, which is nearer than more tries.
  const hasCopy = kind === 'video' && isAccountRelay(service.baseURL)
  try {
    const src = await download(making, service, kind, url, hasCopy ? 2 : 4)
    if (src) return src
  } catch (error) {
    signal.throwIfAborted()
    log('video: from', urlHost(url), 'failed:', errorMessage(error))
    if (isNoMedium(error)) return null
  }
  if (hasCopy) return null
  const stored = await sink.fetchRemote(url)
  signal.throwIfAborted()
  return stored ? attachmentUrl(stored) : url
}

/** The service's own copy of a video: the last resort. */
export async function fetchVideoContent(making: Making, service: Service, url: string): Promise<string> {
  const src = await download(making, service, 'video', url, 8).catch(error => {
    if (error instanceof DownloadUnwanted || isNoMedium(error)) return null
    throw error instanceof DownloadRefused ? new HttpError(error.status, error.body) : error
  })
  if (!src) throw downloadFailed()
  return src
}

export function downloadFailed(): MediaApiError {
  return new ResultGone(0, '', translate('结果下载失败'))
}

async function download(
  making: Making,
  service: Service,
  kind: Kind,
  url: string,
  tries: number,
): Promise<string | null> {
  const { makers, sink, signal, progress } = making
  const path = makers.attachments.draftPath()
  const stallMs = Number(process.env.TAVRIN_VIDEO_STALL_MS) || 45_000
  try {
    const fetching: Download = {
      url,
      path,
      signal,
      tries,
      stallMs,
      largest,
      headers: originOf(url) === originOf(service.baseURL) ? authHeaders(service) : {},
      unwantedTypes: /^(text\/(html|xml)|application\/(json|xml))/i,
      onProgress: (got, total) =>
        progress(downloading(kind, total ? Math.min(99, Math.floor((100 * got) / total)) : undefined)),
      onBreak(error, got) {
        const reason = error instanceof DownloadStalled ? `nothing for ${stallMs / 1000} s` : error.message
        log('video: fetching it stopped at', `${(got / 1024 ** 2).toFixed(1)} MB:`, reason, '— carrying on')
      },
    }
    const length = await sink.withRoom(() => downloadWithResume(makers.platform.net, fetching))
    if (length < smallest) return null
    return markdownMediaSources(await sink.keepDraft(path, '', kind === 'video' ? 'mp4' : 'png'))[0] ?? null
  } finally {
    await rm(path, { force: true })
  }
}

/** An error page, or an address that has expired. */
function isNoMedium(error: unknown): boolean {
  if (error instanceof DownloadRefused) return [403, 404, 410].includes(error.status)
  return error instanceof DownloadUnwanted && error.why === 'type'
}
