/*
 * Types for TypeScript code that calls windows.mjs, which is plain JavaScript; `output` is a
 * file's path.
 */
import type { ChildProcess } from 'node:child_process'

export function hasWine(): boolean
export function prepareWindows(): void
export function endWine(): void
export function windowsPath(path: string): string
export function startNode(
  args: string[],
  options: { output: string; env?: Record<string, string | undefined> },
): ChildProcess
