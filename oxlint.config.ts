import { defineConfig, type OxlintOverride } from 'oxlint'

/** The rooms of the main process, from the lowest floor up. A room builds only on those of lower floors. */
const MAIN_FLOORS = [
  ['core'],
  ['media'],
  ['spending'],
  ['generation'],
  ['library', 'styles', 'characters', 'canvas'],
  ['brands', 'photo-edit'],
  ['brandbook', 'social'],
  ['packs-export', 'drive', 'figma'],
  ['control'],
  ['shell'],
]

/** The rooms of the interface, as its README lists them but from the bottom up: the same rule holds. */
const INTERFACE_FLOORS = [
  ['locales'],
  ['base'],
  ['media', 'account'],
  ['drive', 'maker'],
  ['brands'],
  ['figma'],
  ['picker'],
  ['mentions'],
  ['generation'],
  ['creator'],
  ['characters', 'styles'],
  ['recipes'],
  ['terms'],
  ['onboarding'],
  ['tutorial'],
  ['social'],
  ['image-detail'],
  ['prompt'],
  ['design-system'],
  ['brandbook'],
  ['photo-edit'],
  ['poser'],
  ['canvas'],
  ['brand-studio'],
  ['home', 'library', 'settings'],
  ['dev'],
  ['app'],
]

/** Keeps each room of `side` away from those on its own and on higher floors, and from all that is `outside`. */
function onFloors(side: string, floors: string[][], outside: string[]): OxlintOverride[] {
  return floors.flatMap((rooms, floor) =>
    rooms.map((room) => {
      const outOfReach = floors
        .slice(floor)
        .flat()
        .filter((other) => other !== room)
      return {
        ...apart(`src/${side}/${room}/**`, [...outside, ...outOfReach.map((other) => `${side}/${other}`)]),
        // The front doors also name what has moved to another room.
        excludeFiles: ['src/main/*/index.ts'],
      }
    }),
  )
}

function apart(files: string, others: string[]): OxlintOverride {
  return {
    files: [files],
    // `group` would take # for a comment, so the patterns are expressions.
    rules: {
      'no-restricted-imports': ['error', { patterns: [{ regex: `^(#|(\\.\\./)+)(${others.join('|')})/` }] }],
    },
  }
}

export default defineConfig({
  plugins: ['typescript', 'unicorn', 'oxc', 'import', 'promise', 'vue'],
  categories: { correctness: 'error', suspicious: 'error' },
  ignorePatterns: ['build', 'node_modules', 'runtime'],
  rules: {
    'import/extensions': ['error', 'always', { ignorePackages: true }],
    'import/no-cycle': ['error', { ignoreTypes: false }],
    'import/no-unassigned-import': 'off',
    'typescript/no-explicit-any': 'error',
    'typescript/switch-exhaustiveness-check': 'error',
    'typescript/consistent-return': 'off',
    'typescript/no-unsafe-type-assertion': 'off',
    'unicorn/consistent-function-scoping': 'off',
    'unicorn/require-module-specifiers': 'off',
    'typescript/no-floating-promises': [
      'error',
      {
        allowForKnownSafeCalls: [
          { from: 'package', package: 'node:test', name: ['test', 'it', 'describe', 'suite'] },
        ],
      },
    ],
  },
  overrides: [
    apart('src/shared/**', ['bridge', 'desktop', 'main', 'worker', 'interface']),
    apart('src/bridge/**', ['desktop', 'main', 'worker', 'interface']),
    apart('src/interface/**', ['desktop', 'main', 'worker']),
    apart('src/{desktop,main,worker}/**', ['interface', 'mcp']),
    // Assistants run it alone, without the rest of the studio.
    apart('src/mcp/**', ['bridge', 'main', 'worker', 'interface']),
    ...onFloors('main', MAIN_FLOORS, ['interface', 'worker', 'mcp']),
    ...onFloors('interface', INTERFACE_FLOORS, ['desktop', 'main', 'worker']),
    apart('src/worker/**', [
      'interface',
      'mcp',
      ...MAIN_FLOORS.slice(2)
        .flat()
        .map((room) => `main/${room}`),
    ]),
  ],
})
