import { dataFolderName } from '../../../shell/disk/folders'

/** Never looked into: what lies there is made by programs, and there is much of it. */
export const skippedFolders: ReadonlySet<string> = new Set([
  'node_modules',
  '.git',
  '__pycache__',
  '.venv',
  'venv',
  '.idea',
  '.pytest_cache',
  '.mypy_cache',
  '.next',
  '.cache',
  dataFolderName,
])
