// Starts the bundled studio for tests and the demo. It never goes into the package: whoever can set these
// variables, or reach the debugging port, controls the studio.
import { appMembers } from '#bridge/app.ts'
import { onNote } from '#desktop/messages.ts'
import { recordInsteadOfAsking } from '#desktop/testing.ts'
import { startStudio } from '#main/shell/start.ts'

const { LUNET_DATA_FOLDER, LUNET_RECORDING_FOLDER, LUNET_DEBUGGING_PORT } = process.env
if (!LUNET_DATA_FOLDER) throw new Error('LUNET_DATA_FOLDER must name a private data folder.')

if (LUNET_RECORDING_FOLDER) recordInsteadOfAsking(LUNET_RECORDING_FOLDER)
// Tests and measurements wait for it.
if (!process.env['LUNET_QUIET']) {
  onNote(appMembers.notifyAppReady.channel, () => console.log('The interface has painted.'))
}
await startStudio({
  userData: LUNET_DATA_FOLDER,
  packaged: true,
  debuggingPort: LUNET_DEBUGGING_PORT === 'open',
})
