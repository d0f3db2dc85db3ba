import layer from '../in-page/index?bundle'
import type { PageAgent } from '../in-page/records'
import type { BrowserTab } from '../tabs/tab'

// Every call brings the agent along, as the page may be a new one. Asked by `hasOwn`, because an element with that id
// would answer to the name too.
const install = `if (!Object.hasOwn(window, '__tavrin')) window.__tavrin = (() => { ${layer}\nreturn layer.agent })();`

export function agentScript<Name extends keyof PageAgent>(name: Name, ...args: Parameters<PageAgent[Name]>): string {
  return `${install}\n__tavrin.${name}(...${JSON.stringify(args)})`
}

/** Calls a function of the agent inside the tab's page. */
export function askPage<Name extends keyof PageAgent>(
  tab: Pick<BrowserTab, 'runPageScript'>,
  name: Name,
  ...args: Parameters<PageAgent[Name]>
): Promise<ReturnType<PageAgent[Name]>> {
  return tab.runPageScript(agentScript(name, ...args)) as Promise<ReturnType<PageAgent[Name]>>
}
