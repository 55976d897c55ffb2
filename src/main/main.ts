/*
 * Starts the studio with its user data folder; run from source, a profile gives that folder a
 * lower-case suffix.
 */
import { usualUserData } from '#desktop/application-data.ts'
import { devProfile } from './core/dev-profile.ts'
import { startStudio } from './shell/start.ts'

const packaged = !import.meta.url.endsWith('.ts')
const profile = packaged ? null : devProfile()
const userData = usualUserData(packaged)
await startStudio({ userData: profile ? `${userData}-${profile.toLowerCase()}` : userData, packaged })
