/*
 * Builds the two choices of onboarding path, each with its icon and texts.
 */
import { translate } from '#interface/messages.ts'

/** With the maker's help, or alone with an own key. */
export type OnboardingPathId = 'onboarding' | 'self'

export interface OnboardingPathOption {
  path: OnboardingPathId
  icon: string
  title: string
  description: string
}

/**
 * Translates anew on each call, so a computed or template that calls it follows a change of
 * language, while a stored result keeps the old texts.
 */
export function onboardingPathOptions(): OnboardingPathOption[] {
  return [
    {
      path: 'onboarding',
      icon: 'i-ph-handshake',
      title: translate('onboarding.path.onboarding.title'),
      description: translate('onboarding.path.onboarding.description'),
    },
    {
      path: 'self',
      icon: 'i-ph-key',
      title: translate('onboarding.path.self.title'),
      description: translate('onboarding.path.self.description'),
    },
  ]
}
