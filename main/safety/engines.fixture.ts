/*
 * Copies the WebAssembly files of the command parsers from node_modules to a temporary folder and
 * points the shared `engines.folder` at it, so that `isSafeCommand` has them without a build.
 */
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { afterAll } from 'vitest'
import { engines } from './engines'
import { judgeCommand } from './judge-command'

const files = {
  'tree-sitter.wasm': 'web-tree-sitter/web-tree-sitter.wasm',
  'bash.wasm': 'tree-sitter-bash/tree-sitter-bash.wasm',
  'powershell.wasm': 'tree-sitter-powershell/tree-sitter-powershell.wasm',
}

/** Lets commands be read without a built program. */
export function enginesFromPackages(): void {
  const folder = mkdtempSync(`${tmpdir()}/engines-`)
  afterAll(() => rmSync(folder, { recursive: true }))
  for (const [name, from] of Object.entries(files)) {
    copyFileSync(`${import.meta.dirname}/../../node_modules/${from}`, `${folder}/${name}`)
  }
  // Set last and on the shared object itself, so other modules see a folder that already holds all
  // three files.
  engines.folder = folder
}

export const isSafeCommand = async (...asked: Parameters<typeof judgeCommand>) => (await judgeCommand(...asked)).safe
