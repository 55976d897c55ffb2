import { dropUnheardOutput } from '#desktop/unheard-output.ts'
import { handleRequest } from './jobs.ts'

dropUnheardOutput()
// Without the main process nobody is left to take an answer.
process.on('disconnect', () => process.exit())
process.on('message', handleRequest)
