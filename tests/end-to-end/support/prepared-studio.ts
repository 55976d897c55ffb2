import { closeDatabase } from '#main/core/database/database.ts'
import { prepareData } from '#stand-ins/prepared-data.ts'
import { startServices, type OutsideServices } from '#stand-ins/services.ts'
import {
  openStudioWindow,
  privateFolder,
  type StudioStartOptions,
  type StudioWindow,
} from './studio-window.ts'

export interface PreparedStudio {
  services: OutsideServices
  dataFolder: string
  /** Opens its window, also once more when the last one has ended. */
  open: (options?: Pick<StudioStartOptions, 'program' | 'variables'>) => Promise<StudioWindow>
  /** Closes the window and the services. */
  close: () => Promise<void>
}

/**
 * A studio that has its first run behind it, and stand-ins for everything outside. Until its window opens, the stores
 * work on its data in this process.
 */
export async function prepareStudio(options: { paceMs?: number } = {}): Promise<PreparedStudio> {
  const services = await startServices(options)
  const dataFolder = privateFolder()
  await prepareData(dataFolder, services)

  let studio: StudioWindow | undefined
  return {
    services,
    dataFolder,
    open: async ({ program, variables } = {}) => {
      closeDatabase()
      studio = await openStudioWindow({
        dataFolder,
        program,
        variables: { ...services.environment, ...variables },
      })
      return studio
    },
    close: async () => {
      await studio?.close()
      await services.close()
    },
  }
}
