import { ref } from 'vue'

/** The brand whose brandbook is on screen. */
export const brandbookOpenFor = ref<string | null>(null)
