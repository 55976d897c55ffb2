import { startGoogle } from '#stand-ins/google.ts'

// Google in a process of its own, so that its work doesn't count as the studio's. Any message makes it forget the files.
const google = await startGoogle()
process.on('message', () => {
  for (const [id, { content }] of google.drive.files) if (content.length > 0) google.drive.files.delete(id)
  google.requests.length = 0
  process.send?.('forgotten')
})
process.send?.(google.environment)
