/*
 * Turns a chosen file and its addresses into a checked download with a pending record. The bytes
 * collect in a part file, whose size and hash are compared before it gets its final name or is
 * unpacked. An unpacked archive is checked once more, and the record is written last, so a break
 * on the way leaves nothing that counts as ready.
 */
import { createReadStream, createWriteStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'
import type { Net } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { errorMessage } from '../../models'
import { digestOfFile, downloadWithResume, log, renameNew } from '../../shell'
import { ownFiles, type PendingUpdate, type UpdateFolder } from '../update-folder'
import type { Choice } from './choose-file'
import type { UpdateManifest } from './manifest'

export interface Transfer {
  fetch: Net['fetch']
  signal: AbortSignal
  /**
   * Takes the bytes so far, not the size of the latest block; the Updater compares it with the
   * whole size.
   */
  onProgress(received: number): void
}

type Download = Extract<Choice, { urls: string[] }>

/** Downloads a release, checks it, and notes it as pending. What came before a break is not fetched again. */
export async function fetchRelease(
  folder: UpdateFolder,
  { version, notes, date }: UpdateManifest,
  download: Download,
  transfer: Transfer,
): Promise<void> {
  const { way: kind, file: wanted } = download
  const part = `${wanted.name}.part`
  // Everything but the part file and the lasting records goes, an earlier pending record included.
  folder.clean(part)
  await downloadFromUrls(download, folder.pathOf(part), transfer)
  const { size } = await stat(folder.pathOf(part))
  // A short part file stays: with 40 of 100 bytes there, the next try can go on from 40.
  if (size !== wanted.size) throw new Error(translate('下载不完整（{0} / {1} 字节）', size, wanted.size))
  await check(folder, part, wanted.sha256)

  const unpacked = kind === 'app' ? wanted.unpacked : undefined
  const file = unpacked ? `app-${version}.bin` : wanted.name
  if (unpacked) {
    await gunzip(folder.pathOf(part), folder.pathOf(file), unpacked.size)
    // Removed before the second check, so if that fails both files are gone and the download
    // starts from nothing.
    folder.remove(part)
    await check(folder, file, unpacked.sha256)
  } else await renameNew(folder.pathOf(part), folder.pathOf(file))
  // UpdateFolder.holds compares without changing case, so the record has to carry the hash in
  // lower case.
  const sha256 = (unpacked ?? wanted).sha256.toLowerCase()
  const pending: PendingUpdate = { version, kind, file, sha256, notes, date, ...(unpacked && { attempts: 0 }) }
  folder.write(ownFiles.pending, pending)
  log('update: ready', version, `(the ${kind})`)
}

async function downloadFromUrls({ urls, file: { size } }: Download, path: string, transfer: Transfer): Promise<void> {
  // Thrown as it is only when the list of addresses is empty.
  let failure: unknown = new Error(translate('下载失败'))
  for (const url of urls) {
    try {
      // All addresses share one path, so the next can continue what the last one began.
      return void (await downloadWithResume(transfer, { ...transfer, url, path, size, largest: size }))
    } catch (error) {
      // A cancelled download must not move on to the next address.
      if (transfer.signal.aborted) throw error
      log('update: download from', url, 'stopped:', errorMessage(error))
      failure = error
    }
  }
  throw failure
}

async function check(folder: UpdateFolder, name: string, sha256: string): Promise<void> {
  if ((await digestOfFile(folder.pathOf(name), 'sha256')) === sha256.toLowerCase()) return
  folder.remove(name)
  throw new Error(translate('校验没通过，已删除，稍后会重新下载'))
}

/** What is no gzip, or grows beyond its size, ends early and then fails its check. A full disk says so. */
async function gunzip(from: string, to: string, size: number): Promise<void> {
  async function* upToSize(blocks: AsyncIterable<Buffer>) {
    let written = 0
    for await (const block of blocks) {
      yield block
      written += block.length
      // Counting unpacked bytes bounds what a small download can write. With a size of 100 and
      // blocks of 64, the second block makes 128 and ends it. The code puts this among the zlib
      // errors that are let pass below.
      if (written > size) throw Object.assign(new Error('too long'), { code: 'Z_DATA_ERROR' })
    }
  }
  await pipeline(createReadStream(from), createGunzip(), upToSize, createWriteStream(to)).catch(error => {
    // Errors of zlib are swallowed because the hash check that follows refuses the result; others,
    // such as ENOSPC, go to the caller.
    if (!String(error.code).startsWith('Z_')) throw error
  })
}
