import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join, parse, resolve, sep } from 'node:path'
import type { Shell } from '../../../desktop'
import { messageOf } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import type { SavedWorkflow } from '../../../shared/workflows'
import { isInsideFolders, isLink, namesIn, ParsedFiles, statsOf, textOfFile } from '../../shell'
import { ScriptFault } from '../script/source-text'
import { parseWorkflowMeta, renameWorkflowScript } from '../script/workflow-script'

/** Where scripts are looked for, besides the open folders. */
interface WorkflowFolders {
  own: string
  home: string
  bundled: string
}

/** Which of the user's places count. */
export interface WorkflowSources {
  /** The open folders. */
  roots: readonly string[]
  /** Scripts in the home folder count too. */
  claude: boolean
}

/** Below a project's folders, and below the home folder. */
const sharedWorkflowsDir = join('.claude', 'workflows')
const scriptName = /\.m?js$/i
/** In bytes. The files are read at the start of every turn. */
const largestScript = 524_288

const shownDescriptions: Record<string, () => string> = {
  'deep-research': () =>
    translate(
      '深度调研：从几个角度搜索、阅读并交叉核对来源，每条说法由三个智能体分别核实，写成带引用的报告；没通过核实的说法不写进去',
    ),
}

/** The scripts that can be run by name. */
export class SavedWorkflows {
  private readonly metas = new ParsedFiles(largestScript, script => parseWorkflowMeta(script).meta)

  constructor(readonly folders: WorkflowFolders) {}

  /** Of each name the first counts: a project's before the user's own, and those before ours. */
  list({ roots, claude }: WorkflowSources): SavedWorkflow[] {
    const { own, home, bundled } = this.folders
    const found = [
      ...roots.flatMap(projectWorkflowDirs).flatMap(folder => this.workflowsIn(folder, 'project')),
      ...this.workflowsIn(own, 'tavrin'),
      ...(claude ? this.workflowsIn(join(home, sharedWorkflowsDir), 'claude') : []),
      ...this.workflowsIn(bundled, 'bundled'),
    ]
    return found.filter(workflow => findByName(found, workflow.name) === workflow)
  }

  /** The user's own scripts that can't be run by name, or not beside these. */
  unusable(usable: readonly SavedWorkflow[]): SavedWorkflow[] {
    return scriptsIn(this.folders.own).flatMap(file => {
      const owner = findByName(usable, this.metas.read(file)?.name ?? '')
      const isTaken = owner && owner.file !== file
      const problem = isTaken ? translate('和另一个工作流同名（{0}）', owner.file) : owner ? null : faultIn(file)
      return problem ? { name: parse(file).name, description: '', source: 'tavrin', file, problem } : []
    })
  }

  /**
   * Keeps a script under a name, in the project of `root` or among the user's own. Another one of that name goes into the
   * trash. Throws a `ScriptFault`.
   */
  async store(script: string, wanted: string, shell: Pick<Shell, 'trash'>, root?: string) {
    const { meta } = parseWorkflowMeta(script)
    const name = wanted.trim() || meta.name
    const text = name === meta.name ? script : renameWorkflowScript(script, name)
    const places = root === undefined ? [] : projectWorkflowDirs(root)
    const folder = places.find(existsSync) ?? places.at(-1) ?? this.folders.own
    const file = join(folder, `${name}.js`)
    // A project's links are its author's, and may lead anywhere.
    const link = (root === undefined ? [file] : [dirname(folder), folder, file]).find(isLink)
    if (link) throw new ScriptFault(translate('{0} 是个链接，不往里面存', link))
    mkdirSync(folder, { recursive: true })
    if ((textOfFile(file) ?? text) !== text) await shell.trash(file)
    writeFileSync(file, text)
    return { file, name }
  }

  /** Whether it is a script in one of the places where we look. */
  holds(file: string): boolean {
    const { own, bundled } = this.folders
    const isInPlace = isInsideFolders(file, [own, bundled]) || resolve(file).includes(sep + sharedWorkflowsDir + sep)
    return scriptName.test(file) && isInPlace && existsSync(file)
  }

  private workflowsIn(folder: string, source: SavedWorkflow['source']): SavedWorkflow[] {
    return scriptsIn(folder).flatMap(file => {
      const meta = this.metas.read(file)
      if (!meta) return [] // not every script in such a folder is a workflow
      const { name, description, phases, whenToUse } = meta
      const shown = source === 'bundled' && shownDescriptions[name]?.()
      return {
        ...{ name, description, source, file },
        ...(shown && { shown }),
        ...(phases.length > 0 && { phases: phases.map(({ title }) => title) }),
        ...(whenToUse && { whenToUse }),
      }
    })
  }
}

function faultIn(file: string): string | null {
  if (!isScriptFile(file)) return null
  try {
    parseWorkflowMeta(readFileSync(file, 'utf8'))
    return null
  } catch (error) {
    return messageOf(error)
  }
}

/** As users and models write it: in any letter case, perhaps with its slash. */
export function findByName(workflows: readonly SavedWorkflow[], name: string): SavedWorkflow | undefined {
  const wanted = name.trim().replace(/^\//, '').toLowerCase()
  return workflows.find(workflow => workflow.name.toLowerCase() === wanted)
}

/** The file of this path in the first open folder that has it. */
export function findScriptInFolders(path: string, roots: readonly string[]): string | undefined {
  return roots.map(root => resolve(root, path)).find(file => isInsideFolders(file, roots) && isScriptFile(file))
}

/** From the folder itself up to the top of its repository. Outside a repository, only its own. */
function projectWorkflowDirs(root: string): string[] {
  const dirs: string[] = []
  for (let folder = resolve(root); dirs.length < 64; folder = dirname(folder)) {
    dirs.push(join(folder, sharedWorkflowsDir))
    if (existsSync(join(folder, '.git'))) return dirs
    if (dirname(folder) === folder) break
  }
  return dirs.slice(0, 1)
}

function scriptsIn(folder: string): string[] {
  const names = namesIn(folder).filter(name => scriptName.test(name))
  return names
    .slice(0, 300)
    .sort()
    .map(name => join(folder, name))
}

function isScriptFile(path: string): boolean {
  const facts = statsOf(path)
  return facts?.isFile() === true && facts.size <= largestScript
}
