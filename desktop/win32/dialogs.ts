import { win32 } from 'node:path'
import type { Dialogs, Filter } from '../api'
import { powershell } from './powershell'

// An invisible window above all others: without one a dialog opens behind ours.
const owner = `
Add-Type -AssemblyName System.Windows.Forms
[Windows.Forms.Application]::EnableVisualStyles()
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false; Opacity = 0 }
$owner.Show()
`

const openFiles = `${owner}
$dialog = New-Object Windows.Forms.OpenFileDialog
$dialog.Title = $values.title
$dialog.Filter = $values.filter
$dialog.Multiselect = $values.several
if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileNames }
`

const openFolder = `${owner}
$dialog = New-Object Windows.Forms.FolderBrowserDialog
$dialog.Description = $values.title
$dialog.SelectedPath = $values.start
if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.SelectedPath }
`

const save = `${owner}
$dialog = New-Object Windows.Forms.SaveFileDialog
$dialog.Title = $values.title
$dialog.Filter = $values.filter
$dialog.InitialDirectory = $values.folder
$dialog.FileName = $values.name
if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileName }
`

const ask = `
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
[Windows.Forms.Application]::EnableVisualStyles()
$form = New-Object Windows.Forms.Form -Property @{
  Text = $values.title; TopMost = $true; StartPosition = 'CenterScreen'; FormBorderStyle = 'FixedDialog'
  MaximizeBox = $false; MinimizeBox = $false; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'
  Font = [Drawing.SystemFonts]::MessageBoxFont; Padding = New-Object Windows.Forms.Padding 12
}
$rows = New-Object Windows.Forms.FlowLayoutPanel -Property @{ FlowDirection = 'TopDown'; AutoSize = $true; Dock = 'Fill' }
$text = New-Object Windows.Forms.Label -Property @{
  Text = $values.text; UseMnemonic = $false; AutoSize = $true; MaximumSize = New-Object Drawing.Size 460, 0
  Margin = New-Object Windows.Forms.Padding 3, 3, 3, 16
}
$bar = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true; Anchor = 'Right' }
$form.Tag = $values.cancel
for ($i = 0; $i -lt $values.buttons.Count; $i++) {
  $button = New-Object Windows.Forms.Button -Property @{
    Text = $values.buttons[$i]; UseMnemonic = $false; Tag = $i; AutoSize = $true
  }
  $button.Add_Click({ $form.Tag = $this.Tag; $form.Close() })
  $bar.Controls.Add($button)
  if ($i -eq $values.default) { $form.AcceptButton = $button; $form.ActiveControl = $button }
  if ($i -eq $values.cancel) { $form.CancelButton = $button }
}
$rows.Controls.AddRange(@($text, $bar))
$form.Controls.Add($rows)
[void]$form.ShowDialog()
$form.Tag
`

const lines = (text: string) => text.split(/\r?\n/).filter(Boolean)
const filterText = (filters: Filter[] = []) =>
  filters
    .map(({ name, extensions }) => `${name.replaceAll('|', '/')}|${extensions.map(end => `*.${end}`).join(';')}`)
    .join('|')

/** Windows' own dialogs. One that cannot be shown counts as cancelled. */
export const dialogs: Dialogs = {
  openFiles: async (_over, { title, several = false, filters }) =>
    lines(await powershell(openFiles, { title, several, filter: filterText(filters) }).catch(() => '')),

  openFolders: async (_over, { title, start = '' }) =>
    lines(await powershell(openFolder, { title, start }).catch(() => '')),

  async save(_over, { title, path, filters }) {
    const suggested = { folder: win32.dirname(path), name: win32.basename(path) }
    return (await powershell(save, { title, filter: filterText(filters), ...suggested }).catch(() => '')) || null
  },

  async ask(_over, { message, detail, ...o }) {
    const text = detail ? `${message}\n\n${detail}` : message
    const chosen = await powershell(ask, { ...o, text }).catch(() => '')
    return chosen ? Number(chosen) : o.cancel
  },
}
