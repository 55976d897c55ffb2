import { defineConfig } from 'rolldown'

export default defineConfig({
  input: { main: 'src/main/main.ts', worker: 'src/worker/worker.ts' },
  platform: 'node',
  external: ['sharp', 'onnxruntime-node', '@napi-rs/keyring'],
  output: { dir: 'build/app', sourcemap: true, cleanDir: true },
})
