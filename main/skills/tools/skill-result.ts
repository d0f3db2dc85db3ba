import type { ToolResult } from '../../../shared/tools/tool'
import type { SkillToolMeta } from '../../../shared/tools/tool-cards'

/** Makes the results of one call. */
export function skillResults(op: SkillToolMeta['op'], name: string) {
  const result = (ok: boolean, text: string, more: Partial<SkillToolMeta>): ToolResult => ({
    ok,
    text,
    meta: { kind: 'skill', op, name, ...more },
  })
  return {
    done: (text: string, meta: Pick<SkillToolMeta, 'path' | 'created'>) => result(true, text, meta),
    /** A text for the model, and a short one for the card. */
    failed: (text: string, error: string) => result(false, text, { error }),
  }
}
