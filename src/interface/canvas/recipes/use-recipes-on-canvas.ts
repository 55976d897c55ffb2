import { onScopeDispose } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { translate } from '../../messages.ts'
import { readRecipesAnew } from './recipe-lists.ts'

/** For the page of a canvas: all recipes that its nodes can run. */
export function useRecipesOnCanvas(): void {
  const { notifyError } = useNotify()
  let isOpen = true
  onScopeDispose(() => (isOpen = false))
  void readRecipesAnew().then((failure) => {
    if (failure && isOpen) notifyError(failure, translate('orchestrate.recipes.couldNotLoad'))
  })
}
