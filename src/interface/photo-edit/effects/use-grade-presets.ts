/*
 * Keeps the list of saved looks in step with the store behind the bridge and tells which look the
 * current values match. The list is shared by all users of the composable, while the busy flag,
 * the failure and the choice belong to each one. Changes go through one path that asks the bridge
 * and then loads the list again.
 */
import { computed, onMounted, ref, shallowRef } from 'vue'
import type { IpcResult } from '#bridge/ipc-result.ts'
import type { GradePreset } from '#shared/photo-edit/grade-presets.ts'
import type { ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { failureText } from '#interface/base/use-notify.ts'
import { bridge } from '#interface/bridge.ts'

/** One list for the whole interface. */
const presets = shallowRef<GradePreset[]>([])

/** The saved looks, and which of them the current values are. */
export function useGradePresets(params: () => ShaderParams) {
  const busy = ref(false)
  const failure = ref('')
  const chosenId = ref('')

  /** Of several with the same values, the one that was chosen. */
  const active = computed(() => {
    // With looks A and B of equal values and B chosen, B is active. If the chosen one has other
    // values, the first match is; without a match it is undefined.
    const same = presets.value.filter((preset) => hasValues(preset, params()))
    return same.find(({ id }) => id === chosenId.value) ?? same[0]
  })

  onMounted(() => attempt(load))

  async function load(): Promise<void> {
    const answer = await bridge.listGradePresets()
    if (!answer.ok) throw new Error(answer.error)
    presets.value = answer.presets
  }

  async function attempt(work: () => Promise<void>): Promise<boolean> {
    try {
      await work()
      return true
    } catch (cause) {
      failure.value = failureText(cause)
      return false
    }
  }

  /** One change at a time. True when it was made. */
  async function change(request: () => Promise<IpcResult>): Promise<boolean> {
    // A change that comes while another runs is dropped, not queued, and answers false.
    if (busy.value) return false
    busy.value = true
    failure.value = ''
    const done = await attempt(async () => {
      const answer = await request()
      if (!answer.ok) throw new Error(answer.error)
      await load()
    })
    busy.value = false
    return done
  }

  return {
    presets,
    active,
    chosenId,
    busy,
    failure,
    save: (name: string) => change(() => bridge.saveGradePreset({ name, params: { ...params() } })),
    rename: (id: string, name: string) => change(() => bridge.renameGradePreset({ id, name })),
    remove: (id: string) => change(() => bridge.deleteGradePreset(id)),
  }
}

/**
 * Only the preset's own keys count: further keys in the current values don't prevent a match.
 */
function hasValues(preset: GradePreset, params: ShaderParams): boolean {
  return Object.entries(preset.params).every(([key, value]) => params[key] === value)
}
