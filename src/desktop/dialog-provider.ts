export interface MessageBox {
  kind: 'error' | 'warning' | 'info' | 'question'
  title: string
  message: string
  detail?: string
  /** In the order in which they are shown. */
  buttons: readonly string[]
  /** The button that the return key presses. */
  defaultButton: string
  /** What counts as chosen when the box is closed without pressing a button. */
  dismissButton: string
}

export interface FileFilter {
  name: string
  /** Without the point: `png`. */
  extensions: readonly string[]
}

export interface OpenFileDialog {
  title: string
  /** The folder that is shown first. */
  folder?: string
  filters?: readonly FileFilter[]
  multiple?: boolean
}

export interface SaveFileDialog {
  title: string
  /** The file's suggested path; a name alone starts in the folder that the system chooses. */
  suggestedPath: string
  filters?: readonly FileFilter[]
}

export interface FolderDialog {
  title: string
  folder?: string
}

/** Who asks the user: the system's own boxes, or a test that has its answers ready. */
export interface DialogProvider {
  /** The label of the pressed button; null when the box was closed. */
  message: (box: MessageBox) => Promise<string | null>
  /** Full paths; empty when the user cancelled. */
  open: (dialog: OpenFileDialog) => Promise<string[]>
  save: (dialog: SaveFileDialog) => Promise<string | null>
  folder: (dialog: FolderDialog) => Promise<string | null>
}
