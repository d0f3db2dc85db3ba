import { contrast, mixColor } from './colors'
import type { ChartColors } from './house/chart-look'
import type { TableLook, TableRule } from './house/table-look'
import type { DeckTheme } from './themes'

/** What a table or a chart stands on, where a template's panel lies beneath it, and what can be read there. */
export interface OwnGround {
  bg: string
  text: string
}

/** The theme in colours that show there. */
export function themeOn(ground: OwnGround | undefined, theme: DeckTheme): DeckTheme {
  if (!ground) return theme
  const { bg, text } = ground
  const shown = (least: number) => (color: string) =>
    contrast(color, bg) >= least ? color : mixColor(text, color, 0.6)
  const accent = contrast(theme.accent, bg) >= 3 ? theme.accent : text
  return {
    ...theme,
    ...ground,
    accent,
    accentOfWords: undefined,
    stress: theme.stress && contrast(theme.stress, bg) >= 2 ? theme.stress : undefined,
    accentOfShapes: theme.accentOfShapes && shown(1.8)(theme.accentOfShapes),
    muted: mixColor(text, bg, 0.75),
    surface: mixColor(text, bg, 0.12),
    line: mixColor(text, bg, 0.25),
    rule: undefined,
    series: theme.series.map(shown(1.8)),
    chart: theme.chart && chartOn(bg, theme.chart),
    table: theme.table && tableOn(ground, theme.table),
    backings: undefined,
  }
}

/** A house's chart keeps its colours, as far as they show there. */
function chartOn(
  bg: string,
  { series = [], named = series, lines = [], quiet, picked, usual, own, ...habits }: ChartColors,
): ChartColors {
  const seen = (color?: string) => (color && contrast(color, bg) >= 1.5 ? color : undefined)
  const pairs = [
    { quiet, picked },
    { quiet: own?.quiet, picked: own?.picked },
  ]
  const [ofBars, ofLines] = [named, lines].map(colors => colors.filter(seen))
  return {
    ...habits,
    ...(ofBars?.length && { series: ofBars }),
    ...(ofLines?.length && { lines: ofLines }),
    ...pairs.find(({ quiet, picked }) => seen(quiet) && seen(picked)),
    usual: seen(usual) ?? seen(own?.usual),
  }
}

function tableOn(
  { bg, text }: OwnGround,
  { head, onHead, band, between, total, lines, ...look }: TableLook,
): TableLook {
  const isRead = (fill = text) => contrast(fill, look.ink ?? text) >= 4.5
  const line = ({ width, color }: TableRule) => ({
    width,
    color: contrast(color, bg) >= 1.3 ? color : mixColor(text, bg, 0.25),
  })
  return {
    ...look,
    ...(!head || contrast(head, bg) >= 1.3 ? { head, onHead } : {}),
    ...(isRead(band) && { band }),
    ...(isRead(between) && { between }),
    ...((isRead(total) || (!!total && !!look.onTotal && contrast(look.onTotal, total) >= 3)) && { total }),
    ...(lines && {
      lines: Object.fromEntries(Object.entries(lines).map(([place, rule]) => [place, rule && line(rule)])),
    }),
  }
}
