// Runs once around all tests. What they leave in the system's folder for temporary files goes with the run: a store may
// still write when its test has cleaned up, and a test that is stopped cleans nothing.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export default function setUp(): () => void {
  const folder = mkdtempSync(join(tmpdir(), 'tavrin-tests-'))
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) process.env[name] = folder
  return () => {
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 10 })
    } catch (error) {
      console.log(`Something still writes there: ${error}`) // which says nothing of the tests
    }
  }
}
