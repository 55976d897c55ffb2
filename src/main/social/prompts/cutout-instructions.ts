/** How a writer asks for pictures without their background. */
export function socialCutoutInstructions(refining = false): string {
  return [
    ...(refining ? ['REFINE SCOPE.'] : []),
    'BACKGROUND REMOVAL — available for attached pictures.',
  ].join('\n')
}
