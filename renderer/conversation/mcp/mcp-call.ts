/** "mcp__files__read" → the server "files" and its tool "read". */
export function splitMcpToolName(name: string): { server: string; tool: string } {
  const rest = name.replace(/^mcp__/, '')
  const end = rest.indexOf('__')
  return end < 0 ? { server: '', tool: rest } : { server: rest.slice(0, end), tool: rest.slice(end + 2) }
}

/** Tell the most about a call, the first of them most of all. */
const tellingArguments = ['url', 'query', 'q', 'path', 'name', 'title', 'text', 'element', 'sql']

/** The one argument by which a call can be told from others like it; empty when none does. */
export function mcpArgGist(args: Record<string, unknown>): string {
  const texts = [
    ...tellingArguments.map(name => args[name]),
    ...Object.values(args).filter(value => typeof value === 'string' && value.length < 200),
  ]
  const gist = texts.find(value => typeof value === 'string' && value.trim() !== '')
  return typeof gist === 'string' ? gist.trim() : ''
}
