/** Where the application keeps its data and which build of it runs. Settled once, before anything reads it. */
export interface AppEnvironment {
  userData: string
  version: string
  /** False in a development build, which runs from the sources. */
  packaged: boolean
}

let environment: AppEnvironment | null = null

export function setAppEnvironment(given: AppEnvironment): void {
  environment = given
}

export function userDataPath(): string {
  return current().userData
}

export function appVersion(): string {
  return current().version
}

export function isPackaged(): boolean {
  return current().packaged
}

function current(): AppEnvironment {
  if (!environment) throw new Error('The application environment was read before it was set.')
  return environment
}
