/*
 * Shows a workbook or a table of separated values, one sheet at a time. `useDocument` reads the
 * bytes, and the chosen tab picks the sheet that `SheetTable` draws. Hints below it tell which
 * rows or charts are left out.
 */
import { useState } from 'react'
import { fileKind } from '../../shared/formats/file-kinds'
import { translate } from '../../shared/texts/translate'
import { PanelNote } from '../content/panel/PanelNote'
import { SegmentedControl } from '../kit/forms/SegmentedControl'
import { SheetIcon } from '../kit/icons'
import type { FileViewProps } from './file-view'
import { PreviewSpinner } from './PreviewSpinner'
import { SheetTable } from './SheetTable'
import { useDocument } from './use-document'

export function SheetPreview(file: FileViewProps) {
  const reading = useDocument(fileKind(file.extension) === 'table' ? 'table' : 'workbook', file)
  // The position of the sheet as a string, like the values of the tabs: '1' is the second sheet.
  const [chosen, choose] = useState('0')
  if (!reading) return <PreviewSpinner />
  const { content: sheets, reason } = reading
  const sheet = sheets?.[Number(chosen)]
  // An empty list ends here too, as it has no sheet 0.
  if (!sheets || !sheet) return <PanelNote icon={SheetIcon}>{reason ?? translate('这个表格无法预览')}</PanelNote>
  const { total, hasCharts, ...shown } = sheet
  // The key gives each sheet a table of its own, so the scroll position of one isn't carried over
  // to the next.
  return (
    <div className="pv-sheets">
      <SheetTable key={chosen} {...shown} />
      {total && <p className="pv-hint">{translate('只显示前 2000 行，共 {0} 行', total)}</p>}
      {hasCharts && <p className="pv-hint">{translate('这里不显示图表')}</p>}
      {sheets.length > 1 && (
        <div className="sheet-tabs">
          <SegmentedControl
            value={chosen}
            onChange={choose}
            options={sheets.map(({ name }, i) => ({ value: String(i), label: name }))}
          />
        </div>
      )}
    </div>
  )
}
