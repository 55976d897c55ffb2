import { onScopeDispose } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { translate } from '../../messages.ts'
import { readRecipesAnew } from './recipe-lists.ts'

/** For the page of a canvas: all recipes that its nodes can run. */
export function useRecipesOnCanvas(): void {
  const { notifyError } = useNotify()
  let isOpen = true
  onScopeDispose(() => (isOpen = false))
  void (async () => {
    const failure = await readRecipesAnew()
    if (failure && isOpen) notifyError(failure, translate('orchestrate.recipes.couldNotLoad'))
  })()
}
