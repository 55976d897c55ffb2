import { serveStdio } from '@modelcontextprotocol/server/stdio'
import { createAssistantServer } from './assistant-server.ts'
import { showPresence } from './studio.ts'

// An assistant starts this program, often several copies of it, and reads every line of its output as protocol.
console.log = console.info = console.debug = console.error
serveStdio(createAssistantServer, { onerror: (error) => console.error(error.message) })
showPresence()
