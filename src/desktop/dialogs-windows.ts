/*
 * Shows the Windows message, open, save and folder dialogs by running a PowerShell script for
 * each. A method puts its inputs into environment variables, `powershell` runs the shared setup
 * followed by that dialog's script, and what the script writes to standard output is the answer.
 * No output means that the user dismissed the dialog, which becomes null or an empty list.
 */
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute } from 'node:path'
import type { DialogProvider, FileFilter } from './dialog-provider.ts'
import { runProgram } from './run-program.ts'

// Values travel as environment variables, never inside the script.
const SETUP = `
[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
[Windows.Forms.Application]::EnableVisualStyles()
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
`

/**
 * A click stores the button's label in the form's Tag before closing, and that label is the
 * output. Closing the window in another way leaves Tag unset, so nothing is written. The 0 in
 * MaximumSize sets no limit to the height: long text wraps at 460 pixels and grows downwards.
 */
const MESSAGE = `
$form = New-Object Windows.Forms.Form -Property @{
  Text = $env:LUNET_TITLE; TopMost = $true; StartPosition = 'CenterScreen'; FormBorderStyle = 'FixedDialog'
  MinimizeBox = $false; MaximizeBox = $false; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'
}
$column = New-Object Windows.Forms.FlowLayoutPanel -Property @{
  FlowDirection = 'TopDown'; AutoSize = $true; Padding = 16; WrapContents = $false
}
$text = New-Object Windows.Forms.Label -Property @{
  Text = $env:LUNET_TEXT; AutoSize = $true; MaximumSize = New-Object Drawing.Size 460, 0; UseMnemonic = $false
}
$row = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true; Margin = '0,16,0,0' }
$column.Controls.Add($text)
$column.Controls.Add($row)
foreach ($label in ($env:LUNET_BUTTONS | ConvertFrom-Json)) {
  $button = New-Object Windows.Forms.Button -Property @{ Text = $label; AutoSize = $true; UseMnemonic = $false }
  $button.Add_Click({ $form.Tag = $this.Text; $form.Close() })
  $row.Controls.Add($button)
  if ($label -eq $env:LUNET_DEFAULT) { $form.AcceptButton = $button; $form.ActiveControl = $button }
}
$form.Controls.Add($column)
[void]$form.ShowDialog()
[Console]::Write($form.Tag)
`

/**
 * Environment values are strings, so Multiselect compares with 'yes': a bare 'no' would count as
 * true. Paths are joined with a line feed, which no Windows file name can contain, and `open`
 * splits on it.
 */
const OPEN = `
$dialog = New-Object Windows.Forms.OpenFileDialog -Property @{
  Title = $env:LUNET_TITLE; InitialDirectory = $env:LUNET_FOLDER; Filter = $env:LUNET_FILTER
  Multiselect = $env:LUNET_MULTIPLE -eq 'yes'
}
if ($dialog.ShowDialog($owner) -eq 'OK') { [Console]::Write($dialog.FileNames -join [char]10) }
`

const SAVE = `
$dialog = New-Object Windows.Forms.SaveFileDialog -Property @{
  Title = $env:LUNET_TITLE; InitialDirectory = $env:LUNET_FOLDER; FileName = $env:LUNET_NAME; Filter = $env:LUNET_FILTER
}
if ($dialog.ShowDialog($owner) -eq 'OK') { [Console]::Write($dialog.FileName) }
`

const FOLDER = `
$dialog = New-Object Windows.Forms.FolderBrowserDialog -Property @{
  Description = $env:LUNET_TITLE; SelectedPath = $env:LUNET_FOLDER; ShowNewFolderButton = $true
}
if ($dialog.ShowDialog($owner) -eq 'OK') { [Console]::Write($dialog.SelectedPath) }
`

export const windowsDialogs: DialogProvider = {
  async message({ title, message, detail, buttons, defaultButton }) {
    const pressed = await powershell(MESSAGE, {
      LUNET_TITLE: title,
      LUNET_TEXT: [message, detail].filter(Boolean).join('\r\n\r\n'),
      LUNET_BUTTONS: JSON.stringify(buttons),
      LUNET_DEFAULT: defaultButton,
    })
    return pressed || null
  },
  async open({ title, folder = homedir(), filters, multiple }) {
    const chosen = await powershell(OPEN, {
      LUNET_TITLE: title,
      LUNET_FOLDER: folder,
      LUNET_FILTER: filterText(filters),
      LUNET_MULTIPLE: multiple ? 'yes' : 'no',
    })
    return chosen.split('\n').filter((path) => path !== '')
  },
  async save({ title, suggestedPath, filters }) {
    // A bare name such as `notes.txt` has no folder, so the dialog then starts in the home folder.
    const chosen = await powershell(SAVE, {
      LUNET_TITLE: title,
      LUNET_FOLDER: isAbsolute(suggestedPath) ? dirname(suggestedPath) : homedir(),
      LUNET_NAME: basename(suggestedPath),
      LUNET_FILTER: filterText(filters),
    })
    return chosen || null
  },
  async folder({ title, folder = homedir() }) {
    return (await powershell(FOLDER, { LUNET_TITLE: title, LUNET_FOLDER: folder })) || null
  },
}

/**
 * Names and patterns take turns, as Windows Forms expects: `Images` with png and jpg becomes
 * `Images|*.png;*.jpg`.
 */
function filterText(filters: readonly FileFilter[] = []): string {
  return filters
    .map(({ name, extensions }) => `${name}|${extensions.map((extension) => `*.${extension}`).join(';')}`)
    .join('|')
}

async function powershell(script: string, values: Record<string, string>): Promise<string> {
  // The file dialogs need the single-threaded apartment of -STA, and -NoProfile keeps a user's
  // profile script from adding to the output. SETUP comes first because the scripts use its
  // assemblies and `$owner`.
  const { code, output, errors } = await runProgram(
    'powershell',
    ['-NoProfile', '-STA', '-Command', SETUP + script],
    values,
  )
  // This is a plain Error, not NoSystemDialogs, so `showMessageBox` passes it on instead of
  // drawing the box itself.
  if (code !== 0) throw new Error(errors.trim() || 'The system could not show a dialog.')
  return output
}
