/*
 * Checks the words that the log of generations shows for an entry: a badge for where it came from,
 * texts for what it was, and a label for its cost. The cases lay the fields that matter over a
 * plain image entry.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { GenerationLogEntry } from '#bridge/generation.ts'

Object.defineProperty(globalThis, 'window', { value: {} })
// Without a catalog every text is its key, which says best which one was chosen.
const { costLabel, logOrigin } = await import('#interface/settings/log-labels.ts')

const entry = {
  modelId: 'maker/one',
  kind: 'image',
  source: 'ui',
  recipeId: null,
  recipeTitle: null,
  taskKey: null,
  taskLabel: null,
  costUsd: null,
  costSource: null,
} as GenerationLogEntry

test('an entry of the log says what it was', () => {
  const models = [{ id: 'maker/one', name: 'One' }] as Parameters<typeof logOrigin>[1]
  // A recipe wins over a task key that is set as well. A model missing from the list is shown by
  // its id. The two decision models differ by version: 1.14 gets the plain text and 1.2 the
  // earlier one, although 1.14 is the smaller decimal number.
  const cases: [fields: Partial<GenerationLogEntry>, badge: string | undefined, texts: string[]][] = [
    [{}, undefined, ['One']],
    [{ source: 'mcp', modelId: 'gone/two' }, 'MCP', ['gone/two']],
    [
      { modelId: 'a/language-model', taskLabel: 'Scene check' },
      undefined,
      ['Scene check', 'a/language-model'],
    ],
    [{ recipeId: 'r', recipeTitle: 'Logo', taskKey: 'style' }, 'common.recipe', ['Logo']],
    [{ taskKey: 'style', taskLabel: 'Sheet' }, 'common.style', ['Sheet', 'One']],
    [{ taskKey: 'social-template' }, 'common.brand', ['settings.logs.kindLabel.socialTemplate']],
    [
      { modelId: 'halvard/tobrin-1.14', taskLabel: 'Check' },
      undefined,
      ['Check', 'settings.logs.decisionModel'],
    ],
    [{ modelId: 'halvard/tobrin-1.2' }, undefined, ['settings.logs.decisionModelEarlier']],
  ]
  for (const [fields, badge, texts] of cases) {
    const origin = logOrigin({ ...entry, ...fields }, models)
    assert.deepEqual([origin.badge?.label, origin.texts], [badge, texts])
  }
})

test('a cost shows whether it is known, estimated or nothing', () => {
  const cost = (costUsd: number | null, costSource: GenerationLogEntry['costSource']) =>
    costLabel({ ...entry, costUsd, costSource })
  // Sums keep four decimals, but zero is written short, and null gets a dash so that it does not
  // read as free.
  assert.equal(cost(0.04, 'reported'), '$0.0400')
  assert.equal(cost(0.0123, 'estimated'), '~$0.0123')
  assert.equal(cost(0, 'reported'), '$0')
  assert.equal(cost(null, null), '—')
})
