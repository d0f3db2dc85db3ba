import { ellipsize, jsonIn, narrowText } from '../../../shared/basics/values'
import { parseLooseJson } from '../../../shared/formats/loose-json'
import {
  findMcpServers,
  joinCommandLine,
  type McpTransport,
  newMcpServerId,
  splitCommandLine,
} from '../../../shared/mcp/config'
import { maskArguments, maskUrlSecrets } from '../../../shared/mcp/secrets'
import type { McpServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { showToast } from '../../state'
import { addMcpServers, changeMcpServer } from './edit-servers'
import { type McpPreset, serverOfPreset } from './mcp-presets'

/** An entry to edit, a recommended server to add, or neither for a new one. */
export interface McpFormTarget {
  cfg?: McpServerConfig
  rec?: McpPreset
}

/** What stands in the form. Each kind has its own fields, so that looking at another loses nothing. */
export interface ServerTexts {
  kind: 'stdio' | 'http' | 'json'
  name: string
  line: string
  env: string
  cwd: string
  url: string
  headers: string
  pasted: string
  /** What was typed into a recommended server's field. */
  value: string
}

export function serverTextsOf(cfg: McpServerConfig | undefined): ServerTexts {
  const texts = { name: cfg?.name ?? '', line: '', env: '', cwd: '', url: '', headers: '', pasted: '', value: '' }
  if (!cfg) return { ...texts, kind: 'stdio' }
  if (cfg.transport !== 'stdio')
    return { ...texts, kind: 'http', url: cfg.url, headers: joinPairLines(cfg.headers, ': ') }
  const line = joinCommandLine(cfg.command, cfg.args)
  return { ...texts, kind: 'stdio', line, env: joinPairLines(cfg.env, '='), cwd: cfg.cwd ?? '' }
}

/** Puts the form into the settings. Answers what the user has to mend first, if anything. */
export function submitServerForm({ cfg, rec }: McpFormTarget, texts: ServerTexts): string | null {
  const entered = texts.name.trim()
  if (rec) {
    const value = texts.value.trim()
    if (rec.field && !rec.field.optional && !value) return translate('还没有填写「{0}」', translate(rec.field.label))
    addMcpServers([serverOfPreset(rec, value, entered)])
    return null
  }
  if (texts.kind === 'json') {
    const found = parseMcpImportText(texts.pasted)
    if (found.length === 0) return translate('没有从这段内容里认出服务')
    addMcpServers(found)
    return null
  }
  const transport = texts.kind === 'stdio' ? programOf(texts) : addressOf(texts)
  if (typeof transport === 'string') return transport
  const name = entered || nameOf(transport)
  if (cfg) {
    changeMcpServer(cfg.id, now => ({ ...now, name, ...transport })) // its card may have changed it meanwhile
    showToast(translate('已保存，正在重新连接'), 'success')
  } else addMcpServers([{ id: newMcpServerId(), name, enabled: true, ...transport }])
  return null
}

/** People copy a whole file, or just one entry out of its braces. */
export function parseMcpImportText(text: string): McpServerConfig[] {
  return findMcpServers(parseLooseJson(text) ?? parseLooseJson(`{${text}\n}`))
}

function programOf({ line, env, cwd }: ServerTexts): McpTransport | string {
  const [command, ...args] = splitCommandLine(line)
  if (!command) return translate('填写要运行的命令')
  const unclear = unclearLine(env, '=')
  if (unclear) return unclear
  return { transport: 'stdio', command, args, env: parsePairLines(env, '='), cwd: cwd.trim() || undefined }
}

function addressOf(texts: ServerTexts): McpTransport | string {
  const [url, headers] = [narrowText(texts.url), narrowText(texts.headers)]
  if (!/^https?:\/\//i.test(url)) return translate('地址要以 http:// 或 https:// 开头')
  return unclearLine(headers, ':') ?? { transport: 'http', url, headers: parsePairLines(headers, ':') }
}

/** A package without its scope and version, or the telling part of a host. Never a flag or a key. */
function nameOf(transport: McpTransport): string {
  if (transport.transport === 'stdio') {
    const { command, args } = transport
    const last = maskArguments(args).findLast((shown, i) => shown === args[i] && !shown.startsWith('-')) ?? command
    return (
      last
        .replace(/@[^/]*$/, '')
        .split(/[\\/]/)
        .at(-1) || command
    )
  }
  const { url } = transport
  const host = URL.canParse(url) ? new URL(url).hostname : ''
  if (/^[\d.]+$/.test(host)) return host
  return host.replace(/^(www|mcp|api)\./, '').split('.')[0] || maskUrlSecrets(url)
}

function parsePairLines(text: string, separator: string): Record<string, string> | undefined {
  const pairs = linesIn(text)
    .map(line => pairIn(line, separator))
    .filter(pair => pair !== undefined)
  return pairs.length > 0 ? Object.fromEntries(pairs) : undefined
}

/** A key that was left out would only show when the server refuses. */
function unclearLine(text: string, separator: string): string | undefined {
  const line = linesIn(text).find(one => !one.includes(separator) && !pairIn(one, separator))
  return line && translate('「{0}」这一行要写成「名称{1}值」', ellipsize(line, 30), separator)
}

function linesIn(text: string): string[] {
  return text
    .split('\n')
    .map(line => line.trim())
    .filter(line => line && !line.startsWith('#'))
}

function pairIn(line: string, separator: string): [name: string, value: string] | undefined {
  const [, name, quoted = ''] = /^"([^"]+)"\s*:\s*(".*"),?$/.exec(line) ?? [] // copied out of a JSON file
  const copied = jsonIn(quoted)
  if (name && typeof copied === 'string') return [name, copied]
  const at = line.indexOf(separator)
  return at > 0 ? [line.slice(0, at).trim(), unfolded(line.slice(at + 1).trim())] : undefined
}

function joinPairLines(pairs: Record<string, string> | undefined, separator: string): string {
  return Object.entries(pairs ?? {})
    .map(([name, value]) => `${name}${separator}${value.includes('\n') ? JSON.stringify(value) : value}`)
    .join('\n')
}

/** A value of several lines, such as a private key, stands on its one line as JSON. */
function unfolded(value: string): string {
  const text = value.startsWith('"') ? jsonIn(value) : undefined
  return typeof text === 'string' && text.includes('\n') ? text : value
}
