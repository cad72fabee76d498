/*
 * Checks that a tool's JSON Schema, converted field by field, still accepts good input unchanged
 * and rejects bad input.
 */
import { expect, test } from 'vitest'
import { z } from 'zod'
import { inputShape } from './input-shape'

test('fields keep their types, gain no default, and survive a form that the checker lacks', () => {
  const input = z.object(
    inputShape(z, {
      type: 'object',
      $defs: { Button: { enum: ['left', 'right'] } },
      required: ['button'],
      properties: {
        button: { $ref: '#/$defs/Button' },
        count: { type: ['integer', 'null'], default: 1 },
        odd: { $ref: 'elsewhere.json' },
      },
    }),
  )
  // `count` stays absent although its schema has a default of 1, and `odd`, whose `$ref` cannot be
  // converted, accepts even a list.
  expect(input.parse({ button: 'left', odd: [1] })).toEqual({ button: 'left', odd: [1] })
  for (const bad of [{}, { button: 'middle' }, { button: 'left', count: '2' }]) {
    expect(input.safeParse(bad).success).toBe(false)
  }
})
