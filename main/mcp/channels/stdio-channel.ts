import type { ChildProcess } from 'node:child_process'
import { stripVTControlCharacters } from 'node:util'
import { isRecord, jsonIn, messageOf } from '../../../shared/basics/values'
import type { McpProgram } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { LineCutter } from '../../models'
import { killProcessTree, OutputDecoder } from '../../shell'
import { spawnStdioServer } from '../process/spawn-server'
import type { RpcMessage } from './json-rpc'
import { type ChannelListener, McpChannel } from './mcp-channel'

const keptLines = 60
/** Some ask for a sign-in at an address, which is of no use without its end. */
const longestOf = (line: string) => (/https?:\/\//.test(line) ? 4000 : 500)
/** For a server to end by itself once its input has. */
const graceMs = 1500
/** A process's last words can arrive after its exit; but a child of it may keep the pipes open for good. */
const lastWordsMs = 250

/** A program that reads and writes one message a line. */
export class StdioChannel extends McpChannel {
  /** The program has written a message. */
  heard = false
  spawnFailed = false
  private log: string[] = []
  private readonly child: ChildProcess

  /** `logged` gets the last lines of whatever else it writes. */
  constructor(
    cfg: McpProgram,
    listener: ChannelListener,
    private readonly logged: (lines: string[]) => void,
  ) {
    super(listener)
    const child = spawnStdioServer(cfg)
    const lines = new LineCutter()
    this.child = child
    child.stdin?.on('error', () => {}) // its exit tells more
    child.stdout?.setEncoding('utf8').on('data', (text: string) => {
      try {
        for (const line of lines.push(text)) this.readLine(line.trim())
      } catch (error) {
        this.endWith(messageOf(error))
      }
    })
    const words = new OutputDecoder() // Windows itself and many programs there write another encoding
    child.stderr
      ?.on('data', (piece: Buffer) => this.keep(words.write(piece).split(/\r?\n/)))
      .on('end', () => this.keep(words.end().split(/\r?\n/)))
    child.on('error', (error: NodeJS.ErrnoException) => {
      this.spawnFailed = true
      this.endWith(error.code === 'ENOENT' ? translate('没有找到命令「{0}」', cfg.command) : error.message)
    })
    child.on('exit', (code, signal) => {
      const reason =
        code === null ? translate('进程被结束了（{0}）', signal ?? '') : translate('进程退出了（代码 {0}）', code)
      child.on('close', () => this.endWith(reason))
      setTimeout(() => this.endWith(reason), lastWordsMs).unref()
    })
  }

  protected async send(message: RpcMessage): Promise<void> {
    if (!this.isOver) this.child.stdin?.write(`${JSON.stringify(message)}\n`)
  }

  protected async release(force: boolean): Promise<void> {
    this.child.stdin?.end()
    if (force) await killProcessTree(this.child)
    else setTimeout(() => void killProcessTree(this.child), graceMs).unref()
  }

  private readLine(line: string): void {
    const message = jsonIn(line)
    if (isRecord(message)) {
      this.heard = true
      this.receive(message)
    } else if (line) this.keep([`[stdout] ${stripVTControlCharacters(line.slice(0, 300))}`])
  }

  private keep(lines: string[]): void {
    const added = lines.filter(line => line.trim()).map(line => line.slice(0, longestOf(line)))
    this.log = [...this.log, ...added].slice(-keptLines)
    if (!this.isOver) this.logged(this.log)
  }

  private endWith(reason: string): void {
    const last = lastWords(this.log).join(' / ')
    this.end(reason, reason + (last && translate('：{0}', last)))
  }
}

/** Node.js and npm say why they failed, and then a lot more. */
function lastWords(log: readonly string[]): string[] {
  const last = log.at(-1) ?? ''
  if (/^npm (ERR!|error)/.test(last)) {
    const own = log.filter(line => !line.startsWith('npm ')) // of the server that it has started
    return own.length > 0 ? lastWords(own) : log.filter(line => npmReason.test(line)).slice(0, 1)
  }
  return log.filter(line => !/^Node\.js v\d/.test(last) || !besideTheReason.test(line)).slice(-3)
}

const npmReason = /^npm (ERR!|error) (?!(code|syscall|errno|path|dest) )./

/** Places in the code, and the properties of the error. */
const besideTheReason = /^(node:|Node\.js v)|^\s+(at|throw) |^\s+\w+: |^\s*[\^{}]+$/
