import { handleRequest } from './jobs.ts'

// Without the main process nobody is left to take an answer.
process.on('disconnect', () => process.exit())
process.on('message', handleRequest)
