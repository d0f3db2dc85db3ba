/*
 * Turns the setup's raw output into changes of the job. Pieces of text are joined into lines for
 * each stream, and a line is tried as progress, then as download places, then as an error or its
 * hint. Results go out through `show`; the last error and hint also stay readable afterwards.
 */
import { isRecord, jsonIn } from '../../../../shared/basics/values'
import type { DownloadPlace } from '../../../../shared/models/kilnor'
import { type InstallRun, noDownload } from './install-run'

const stepLine = /^=== Step (\d+): .* ===$/
const placesLine = /^\[tavrin\]\s+(\{.*)$/
const bytesLine = /^(.+?):\s+(\d+(?:\.\d+)?) \/ (\d+(?:\.\d+)?) GB \([\d.]+%\)/
const errorLine = /^\[X\]\s+(.+)$/

/** Reads from what the engine's setup prints how far it is, and why it has failed. */
export class SetupOutput {
  error: string | undefined
  hint: string | undefined
  private afterError = false
  /** The unfinished line of each stream: one must not run into the other's. */
  private readonly rest = { stdout: '', stderr: '' }

  constructor(private readonly show: InstallRun['show']) {}

  add(text: string, stream: 'stdout' | 'stderr'): void {
    // A carriage return ends a line too, as redrawn progress uses it. The empty line that `\r\n`
    // yields is skipped later.
    const lines = (this.rest[stream] + text).split(/[\r\n]/)
    this.rest[stream] = lines.pop() ?? ''
    for (const line of lines) this.read(line)
    // Only progress is read early: its patterns need their closing characters, whereas an error
    // would be shown cut off.
    this.readProgress(this.rest[stream].trim()) // a download draws its line again and again, and ends it only at last
  }

  /**
   * Last words without a line break, perhaps the error itself, would otherwise be lost.
   */
  end(): void {
    for (const line of Object.values(this.rest)) this.read(line)
  }

  private read(untrimmed: string): void {
    const line = untrimmed.trim()
    if (!line) return
    // Holds for one line only, so a hint must directly follow its error.
    const mayBeHint = this.afterError
    this.afterError = false
    if (this.readProgress(line) || this.readPlaces(line)) return
    const error = errorLine.exec(line)?.[1]
    if (error) {
      this.error = error
      this.hint = undefined
      this.afterError = true
    } else if (mayBeHint && /^\s{3}/.test(untrimmed) && !line.startsWith('Setup stopped')) this.hint = line
    this.show({ line: line.slice(0, 300), error: this.error, hint: this.hint })
  }

  private readProgress(line: string): boolean {
    const step = stepLine.exec(line)?.[1]
    const [, label, received, total] = bytesLine.exec(line) ?? []
    if (step) this.show({ step: Number(step), title: line, line: '', ...noDownload })
    else if (label) this.show({ line: label, received: bytesOf(received), total: bytesOf(total) })
    return Boolean(step || label)
  }

  private readPlaces(line: string): boolean {
    const json = placesLine.exec(line)?.[1]
    const told = json && jsonIn(json)
    if (isRecord(told) && Array.isArray(told.via)) this.show({ via: told.via.flatMap(placeIn) })
    // True even for broken JSON, which keeps such lines from the user.
    return json !== undefined
  }
}

const bytesOf = (gb: string | undefined) => Math.round(Number(gb) * 1e9)

function placeIn(told: unknown): DownloadPlace[] {
  if (!isRecord(told) || typeof told.name !== 'string') return []
  // Zero, missing or unreadable counts become 1.
  return [{ name: told.name.slice(0, 60), proxy: Boolean(told.proxy), conns: Math.max(1, Number(told.conns) || 1) }]
}
