import { resolveConfig } from 'vite'

// The kit's plugin writes its theme types while the configuration is resolved.
await resolveConfig({}, 'build')
