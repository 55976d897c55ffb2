// A process of its own that answers every request with the same large image, so that serving it costs the
// measured one nothing: a file's, or one of noise that no program could open. Tells its address.
import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'

const [file] = process.argv.slice(2)
const b64_json = (file ? readFileSync(file) : randomBytes(1_500_000)).toString('base64')
const answer = JSON.stringify({
  id: 'gen-1',
  data: [{ b64_json, media_type: 'image/png' }],
  usage: { cost: 0.04, prompt_tokens: 9, completion_tokens: 1290 },
})

const server = createServer((request, response) => {
  request.resume()
  response.setHeader('content-type', 'application/json').end(answer)
})
server.listen(0, '127.0.0.1', () => {
  process.send?.(`http://127.0.0.1:${(server.address() as AddressInfo).port}`)
})
