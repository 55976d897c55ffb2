/*
 * Keeps one collapsed state for all callers, held in the module and stored in two places. The
 * first call starts `restore`, which applies the page's copy at once and the setting when it
 * arrives.
 */
import { computed, ref } from 'vue'
import { readSetting, readStoredText, storeText, writeSetting } from './kept-twice.ts'

const STORAGE_KEY = 'corvane-sidebar-collapsed'
const SETTING_KEY = 'sidebar.collapsed'

const collapsed = ref(false)
let readOnce = false
let changedByUser = false

export function useSidebarCollapsed() {
  if (!readOnce) {
    readOnce = true
    void restore()
  }
  return {
    collapsed,
    /** Where the page begins beside the sidebar. */
    contentPaddingClass: computed(() => (collapsed.value ? 'ps-15' : 'ps-64')),
    titleBarLeftClass: computed(() => (collapsed.value ? 'left-15' : 'left-64')),
    setCollapsed,
    toggle: () => setCollapsed(!collapsed.value),
  }
}

function setCollapsed(value: boolean): void {
  changedByUser = true
  keepLocally(value)
  void writeSetting(SETTING_KEY, asText(value))
}

/** The page's own copy is there for the first paint; the setting, which also survives the browser, wins. */
async function restore(): Promise<void> {
  collapsed.value = readStoredText(STORAGE_KEY) === '1'
  const setting = await readSetting(SETTING_KEY)
  // A toggle made while the setting was being read is newer than the answer, which would undo it.
  if (changedByUser) return
  // Without a setting yet, the page's copy becomes its first value: '1' stays '1', nothing stored
  // becomes '0'.
  if (setting === null) void writeSetting(SETTING_KEY, asText(collapsed.value))
  else keepLocally(setting === '1')
}

function keepLocally(value: boolean): void {
  collapsed.value = value
  storeText(STORAGE_KEY, asText(value))
}

function asText(value: boolean): string {
  return value ? '1' : '0'
}
