import type { Mermaid } from 'mermaid'
import { mixColor } from '../../../shared/slides/colors'
import type { DeckTheme } from '../../../shared/slides/themes'
import { firstEvent } from '../../kit/waiting'
import { bridge } from '../bridge'
import { inTwoRows } from './two-rows'

let loaded: Promise<Mermaid> | undefined
let rendered = 0

/** How the ids of its drawings begin. */
export const diagramId = 'tavrin-m'

/** A diagram as SVG. A flow chart can run to the right or down, or stand in two rows, whichever way it is written. */
export interface Diagram {
  written: string
  /** Why it could not be drawn. */
  fault?: string
  across?: string
  down?: string
  rows?: string
}

export async function drawDiagram(source: string, theme: DeckTheme): Promise<Diagram> {
  const written = await renderMermaid(source, theme)
  const [start = '', way = ''] = /^(?:flowchart|graph)\s+(LR|TB|TD)\b/.exec(source) ?? []
  if (!way) return { written }
  const running = (other: string) => renderMermaid(start.replace(way, other) + source.slice(start.length), theme)
  const [across, down] = way === 'LR' ? [written, await running('TB')] : [await running('LR'), written]
  return { written, across, down, rows: inTwoRows(across) }
}

/** The diagram as SVG in the theme's colours. Fails with the renderer's own words on code that it doesn't understand. */
export async function renderMermaid(source: string, theme: DeckTheme): Promise<string> {
  loaded ??= loadMermaid()
  const mermaid = await loaded
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: 'strict',
    suppressErrorRendering: true,
    theme: 'base',
    fontFamily: theme.body.css,
    flowchart: { curve: 'basis', padding: 14, nodeSpacing: 40, rankSpacing: 46 },
    gantt: { useWidth: 700 }, // its letters don't grow with it
    themeVariables: { ...variablesOf(theme), radius: 8, strokeWidth: 1.5 },
  })
  return (await mermaid.render(`${diagramId}${++rendered}`, source)).svg
}

/** Loads the file that previews of diagrams load too. */
async function loadMermaid(): Promise<Mermaid> {
  const script = document.createElement('script')
  script.src = bridge().loadable('zivel-preview://assets/mermaid.min.js')
  document.head.append(script)
  await firstEvent(script, ['load', 'error'])
  const mermaid: Mermaid | undefined = Reflect.get(window, 'mermaid')
  if (!mermaid) throw new Error('mermaid did not load')
  return mermaid
}

function variablesOf(theme: DeckTheme): Record<string, string> {
  const uses: [value: string, variables: string][] = [
    [theme.body.css, 'fontFamily'],
    ['16px', 'fontSize'],
    [`${theme.bg}00`, 'background'], // unseen, but words are dark or light to suit it
    [theme.surface, 'primaryColor mainBkg'],
    [theme.accent, 'primaryBorderColor nodeBorder'],
    [theme.text, 'primaryTextColor secondaryTextColor tertiaryTextColor textColor titleColor'],
    [theme.bg, 'secondaryColor tertiaryColor clusterBkg edgeLabelBackground'],
    [theme.line, 'secondaryBorderColor tertiaryBorderColor clusterBorder'],
    [theme.muted, 'lineColor'],
    [theme.bg, 'pieStrokeColor pieOuterStrokeColor rowOdd'],
    [theme.surface, 'rowEven'],
    [theme.onAccent, 'pieSectionTextColor'],
    // Gantt charts, trees of files, packets, event models and railroads have colours of their own, for white pages only.
    [theme.text, 'taskTextColor taskTextOutsideColor taskTextDarkColor treeViewLabelColor'],
    [theme.text, 'packetTitleColor packetLabelColor railroadTerminalTextColor'],
    [theme.muted, 'treeViewLineColor packetStartByteColor packetEndByteColor emSwimlaneLabelColor'],
    [theme.surface, 'packetBlockFillColor railroadTerminalFill emSwimlaneBackgroundOdd'],
    [theme.line, 'excludeBkgColor doneTaskBkgColor doneTaskBorderColor packetBlockStrokeColor'],
    ['#1F2937', 'emTextColor'],
    ['#FFFFFF', 'critTextColor'],
    ['1', 'pieOpacity'],
    [theme.series.join(), 'xyChartPlotColorPalette'],
  ]
  return Object.fromEntries([
    ...uses.flatMap(([value, names]) => names.split(' ').map(name => [name, value])),
    ...seriesVariables(theme),
  ])
}

/** Slices, branches and periods have the colours of a chart's series, and not all the same one. */
function seriesVariables({ series, bg, onAccent }: DeckTheme): [string, string][] {
  return Array.from({ length: 12 }, (_, i) => i).flatMap((i): [string, string][] => {
    const color = series[i % series.length] ?? bg
    return [
      [`pie${i + 1}`, color],
      [`venn${i + 1}`, color],
      [`git${i}`, color],
      [`gitBranchLabel${i}`, onAccent],
      [`cScaleInv${i}`, color],
      [`cScale${i}`, mixColor(color, bg, 0.35)], // pale: its words have the colour of the lines on the page
    ]
  })
}
