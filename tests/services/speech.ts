import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { serveLocally } from './local-server'

export interface SpeechRequest {
  path: string
  headers: IncomingMessage['headers']
  body: Buffer
}

/** Stands for the sites that hold speech models, and for services that transcribe. */
export async function startSpeechSite(answer: (request: SpeechRequest, reply: ServerResponse) => unknown) {
  const requests: SpeechRequest[] = []
  const server = createServer(async (incoming, reply) => {
    const request = { path: incoming.url ?? '', headers: incoming.headers, body: await buffer(incoming) }
    requests.push(request)
    answer(request, reply)
  })
  const { host, origin, stop } = await serveLocally(server)
  return { host, url: origin, requests, stop }
}

/** A .tar.bz2 of one folder, which `fill` is handed. */
export function archiveOf(name: string, fill: (dir: string) => void): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'archive-'))
  try {
    fill(join(folder, name))
    return execFileSync('tar', ['-cjf', '-', '-C', folder, name])
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Switches that give the browser a microphone, which says our test recording over and over. */
export const practiceMicrophone = [
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-audio-capture=${join(import.meta.dirname, '../../main/speech/voice-test.wav')}`,
]
