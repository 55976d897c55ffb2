import { computed, ref } from 'vue'
import { optionalBridge } from '../bridge.ts'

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
  collapsed.value = value
  writeLocally(value)
  writeSetting(value)
}

/** The page's own copy is there for the first paint; the setting, which also survives the browser, wins. */
async function restore(): Promise<void> {
  collapsed.value = readLocally()
  try {
    const answer = await optionalBridge.getAppSetting?.(SETTING_KEY)
    if (!answer?.ok || changedByUser) return
    if (answer.value === null) return writeSetting(collapsed.value)
    collapsed.value = answer.value === '1'
    writeLocally(collapsed.value)
  } catch {
    // The page's own copy serves as well.
  }
}

function readLocally(): boolean {
  try {
    return localStorage.getItem(STORAGE_KEY) === '1'
  } catch {
    return false
  }
}

function writeLocally(value: boolean): void {
  try {
    if (value) localStorage.setItem(STORAGE_KEY, '1')
    else localStorage.removeItem(STORAGE_KEY)
  } catch {
    // Full or forbidden storage: the setting holds the value too.
  }
}

function writeSetting(value: boolean): void {
  optionalBridge.setAppSetting?.(SETTING_KEY, value ? '1' : '0').catch(() => {})
}
