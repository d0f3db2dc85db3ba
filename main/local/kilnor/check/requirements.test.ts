/*
 * Tests the check made before the engine is installed, in two ways. The table feeds computers
 * straight to problemsOf and pins its limits; the longer test lays out files of earlier installs
 * and asks the running program.
 */
import { mkdirSync, truncateSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { KilnorCheckResult } from '../../../../shared/models/kilnor'
import { openProgram, practiceEngine } from '../engine.fixture'
import { problemsOf } from './requirements'

const card = { name: '', vendor: 'nvidia', vramMB: 11_500, driver: '580.01' } as const
// The rows sit on the limits: 30 GB of memory passes and 29 blocks, driver 580.01 passes and
// 579.99 blocks. Graphics memory of 7500 MB only warns while 7499 blocks, though both are shown as
// 7 GB.
test.each<[Partial<Parameters<typeof problemsOf>[0]>, ...problems: [text: string, blocking: boolean][]]>([
  [{ ramGB: 30 }],
  [{ ramGB: 29 }, ['内存只有 29 GB', true]],
  [{ platform: 'darwin', gpu: null }, ['只能在 Windows 和 Linux', true], ['没有找到能用的独立显卡', true]],
  [{ gpu: { ...card, driver: '579.99' } }, ['现在是 579.99', true]],
  [{ gpu: { ...card, driver: undefined, vramMB: 7500 } }, ['显存 7 GB：能跑', false]],
  [{ gpu: { ...card, vendor: 'intel', vramMB: 7499 } }, ['Intel', true], ['显存只有 7 GB', true]],
])('the problems of a computer with %j', (computer, ...problems) => {
  expect(problemsOf({ platform: 'linux', gpu: card, ramGB: 64, ...computer })).toEqual(
    problems.map(([text, blocking]) => ({ text: expect.stringContaining(text), blocking })),
  )
})

test('the check knows the card, the folder, and what earlier installs have downloaded', async () => {
  const practice = await practiceEngine()
  const { root, folder } = practice
  // For IQ2_XS the first folder gives 60 + 0.5 = 60.5; the notes do not count, and the 12 in
  // another folder are not added. The 70 for IQ1_M are capped at 58.4, and the extras are 2 + 0.9
  // = 2.9.
  const files = {
    'Kilnor/Kilnor-data/models/IQ2_XS/a.gguf': 60,
    'Kilnor/Kilnor-data/models/IQ2_XS/b.GGUF.tavrin.part': 0.5,
    'Kilnor/Kilnor-data/models/IQ2_XS/notes.txt': 3,
    'kilnor by hand/Kilnor-0.9/Kilnor-data/models/IQ2_XS/a.gguf': 12,
    'kilnor by hand/models/coder-IQ1_M/a.gguf': 70,
    'elsewhere/mtp/tensors/a.bin': 2,
    'elsewhere/models/Q2_0/mmproj-f16.gguf': 0.9,
  }
  for (const [name, gb] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), '')
    truncateSync(join(folder, name), gb * 1e9) // takes no room
  }
  // The wrong type of installs must not spoil data_dir, since the extras are found only through
  // it.
  writeFileSync(join(folder, 'own-settings.json'), JSON.stringify({ data_dir: join(folder, 'elsewhere'), installs: 7 }))
  const { ask } = await openProgram(practice)
  expect(await ask('check')).toEqual({
    platform: 'linux',
    gpu: { name: 'NVIDIA GeForce RTX 4080', vramMB: 16_376, vendor: 'nvidia', driver: '581.29' },
    ramGB: 64,
    recommended: 'IQ2_XS',
    problems: [],
    root,
    freeGB: 500,
    have: { 'qwen:IQ2_XS': 60.5, 'coder:IQ1_M': 58.4, 'qwen:Q2_0': 0.9 },
    extraHave: 2.9,
  })

  vi.stubEnv('TAVRIN_KILNOR_FREE_GB', '')
  // This folder does not exist yet, and the check must still measure free space for it. Its name
  // is a problem under code page 936 but not under 65001.
  const chinese = () => ask('check', join(folder, '还没有/模型')) as Promise<KilnorCheckResult>
  expect(await chinese()).toMatchObject({ freeGB: expect.any(Number), pathProblem: undefined })
  vi.stubEnv('TAVRIN_KILNOR_ACP', '936')
  expect((await chinese()).pathProblem).toContain('非英文字符')
  vi.stubEnv('TAVRIN_KILNOR_ACP', '65001')
  expect((await chinese()).pathProblem).toBeUndefined()
})
