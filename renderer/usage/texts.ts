/** A part of a whole in whole percent. */
export function shareText(part: number, whole: number): number {
  return Math.round((part / Math.max(1, whole)) * 100)
}

/** Tools of MCP servers go without their prefix: "mcp__files__read" is "read". */
export function toolName(name: string): string {
  return /^mcp__.*?__(.+)$/s.exec(name)?.[1] ?? name
}
