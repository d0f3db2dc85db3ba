/** The models that can be downloaded, and where from. */

import { urlHost } from '../../../shared/basics/addresses'
import type { SpeechCatalogEntry } from '../../../shared/speech/offline-models'
import { translate } from '../../../shared/texts/translate'

/**
 * The url is left out because it is derived from archiveDir. The download size is that of the
 * packed archive in bytes, while the mirror counts unpacked files.
 */
export interface CatalogRow extends Omit<SpeechCatalogEntry, 'url'> {
  /** The second way to the model: its files one by one from a hub, each with its exact size. */
  mirror?: { repository: string; files: Record<string, number> }
}

/** One way to download a model. */
export type SpeechSource = { host: string; size: number } & ({ archive: string } | { files: SourceFile[] })

export interface SourceFile {
  url: string
  name: string
  size: number
}

const releases = 'https://github.com/k2-fsa/sherpa-onnx/releases/download/asr-models/'
/**
 * Tried in this order after the archive, unless the environment names others.
 */
const hubs = ['https://hf-mirror.com', 'https://huggingface.co']
const publisher = 'csukuangfj'

/**
 * Each key under files serves both as the file's name and as the end of its address, so it must
 * match the repository exactly. The archive and the repository may have different names, as for
 * SenseVoice.
 */
export const speechCatalog: CatalogRow[] = [
  {
    id: 'sense-voice',
    name: 'SenseVoice Small',
    kind: 'sense-voice',
    desc: '中文、英语、日语、韩语、粤语，自动加标点；又快又准',
    recommended: true,
    download: 163_002_883,
    archiveDir: 'sherpa-onnx-sense-voice-zh-en-ja-ko-yue-int8-2024-07-17',
    mirror: {
      repository: 'sherpa-onnx-sense-voice-zh-en-ja-ko-yue-2024-07-17',
      files: { 'model.int8.onnx': 239_233_841, 'tokens.txt': 315_894 },
    },
  },
  {
    id: 'paraformer-zh',
    name: 'Paraformer 中文',
    kind: 'paraformer',
    desc: '专门识别普通话（夹几个英文词也行），不加标点',
    download: 228_262_632,
    archiveDir: 'sherpa-onnx-paraformer-zh-int8-2025-10-07',
    mirror: {
      repository: 'sherpa-onnx-paraformer-zh-int8-2025-10-07',
      files: { 'model.int8.onnx': 238_429_929, 'tokens.txt': 75_756 },
    },
  },
  {
    id: 'whisper-base',
    name: 'Whisper base',
    kind: 'whisper',
    desc: '近百种语言，体积小；中文准确度一般',
    download: 207_557_382,
    archiveDir: 'sherpa-onnx-whisper-base',
    mirror: {
      repository: 'sherpa-onnx-whisper-base',
      files: {
        'base-encoder.int8.onnx': 29_120_534,
        'base-decoder.int8.onnx': 130_672_026,
        'base-tokens.txt': 816_730,
      },
    },
  },
  {
    id: 'whisper-turbo',
    name: 'Whisper large-v3-turbo',
    kind: 'whisper',
    desc: '近百种语言里最准的一个；体积大，在 CPU 上要慢好几倍',
    download: 563_790_207,
    archiveDir: 'sherpa-onnx-whisper-turbo',
    mirror: {
      repository: 'sherpa-onnx-whisper-turbo',
      files: {
        'turbo-encoder.int8.onnx': 674_716_297,
        'turbo-decoder.int8.onnx': 361_080_764,
        'turbo-tokens.txt': 816_730,
      },
    },
  },
]

/** In the user's language. */
export function catalogEntryOf({ mirror: _, ...row }: CatalogRow): SpeechCatalogEntry {
  // Drops the mirror, and gives the address in the default releases even when the environment sets
  // another place for downloads.
  return { ...row, name: translate(row.name), desc: translate(row.desc), url: releases + archiveNameOf(row) }
}

/** The archive first, then the hubs. */
export function speechModelSources(row: CatalogRow): SpeechSource[] {
  const { TAVRIN_STT_MIRROR, TAVRIN_STT_HF } = process.env
  // The name is appended directly, so a mirror from the environment must end with a slash. An
  // empty variable counts as unset.
  const archive = (TAVRIN_STT_MIRROR || releases) + archiveNameOf(row)
  const sources: SpeechSource[] = [{ host: urlHost(archive), size: row.download, archive }]
  if (!row.mirror) return sources
  // A list separated by commas replaces the default hubs. Empty parts are dropped, so a variable
  // that is set but empty leaves the archive as the only source.
  for (const hub of TAVRIN_STT_HF?.split(',').filter(Boolean) ?? hubs) {
    // One slash at the end of a hub is removed, so both spellings give the same address.
    const folder = `${hub.replace(/\/$/, '')}/${publisher}/${row.mirror.repository}/resolve/main/`
    const files = Object.entries(row.mirror.files).map(([name, size]) => ({ url: folder + name, name, size }))
    // The total is summed from the files, as it differs from the archive's: for SenseVoice
    // 239,233,841 + 315,894 = 239,549,735 bytes, against 163,002,883 packed.
    sources.push({ host: urlHost(hub), size: files.reduce((sum, { size }) => sum + size, 0), files })
  }
  return sources
}

function archiveNameOf({ archiveDir }: Pick<CatalogRow, 'archiveDir'>): string {
  return `${archiveDir}.tar.bz2`
}
