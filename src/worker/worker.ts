import { outliveTerminal } from '#desktop/outlive-terminal.ts'
import { handleRequest } from './jobs.ts'

outliveTerminal()
// Without the main process nobody is left to take an answer.
process.on('disconnect', () => process.exit())
process.on('message', handleRequest)
