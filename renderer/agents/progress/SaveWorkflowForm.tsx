/*
 * A small form that stores a run's script under a name, either in the project or for the user
 * personally. It keeps the two choices as local state, hands them to `saveWorkflow` and calls
 * `onDone` only if that succeeds. The starting place depends on whether the run's conversation has
 * a usable folder.
 */
import { type SyntheticEvent, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import type { WorkflowRunView } from '../../../shared/workflows'
import { Button } from '../../kit/Button'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { TextInput } from '../../kit/forms/TextInput'
import { allowedOf, getStoreState, saveWorkflow } from '../../state'

/** Keeps the script of a run as a command. */
export function SaveWorkflowForm({ run, onDone }: { run: WorkflowRunView; onDone(): void }) {
  // The function runs on the first render only, so later changes in the store don't overturn what
  // the user has picked.
  const [where, setWhere] = useState<'project' | 'personal'>(() => (hasProject(run) ? 'project' : 'personal'))
  const [name, setName] = useState(run.name)
  const save = async (event: SyntheticEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    // A name of nothing but spaces falls back to the run's own, which is also the placeholder. On
    // a falsy answer the form stays open with its entries.
    if (await saveWorkflow(run.id, where, name.trim() || run.name)) onDone()
  }
  return (
    <form className="wf-save" onSubmit={save}>
      <SegmentedControl
        value={where}
        options={[
          { value: 'project', label: translate('存在项目里（.claude/workflows，跟着仓库走）') },
          { value: 'personal', label: translate('存在我这里（所有项目都能用）') },
        ]}
        onChange={setWhere}
      />
      <div className="wf-save-name">
        <code>/</code>
        <TextInput
          value={name}
          placeholder={run.name}
          aria-label={translate('名称')}
          spellCheck={false}
          onChange={setName}
        />
        <Button type="submit" variant="primary">
          {translate('保存')}
        </Button>
      </div>
      {run.saved && <small>{translate('已保存在 {0}', run.saved)}</small>}
    </form>
  )
}

/**
 * A conversation that isn't in the cache counts as having a project, since nothing is known
 * against it. A cached one needs at least one allowed folder.
 */
function hasProject({ convId }: WorkflowRunView): boolean {
  const state = getStoreState()
  const conversation = state.cache[convId]
  return !conversation || allowedOf(conversation.folders, state).length > 0
}
