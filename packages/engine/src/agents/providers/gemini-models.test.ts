/*
 * Checks the filters for the model lists of the program and of the API, using hand-made answers
 * that mix usable entries with ones to drop.
 */
import { expect, test } from 'vitest'
import { cliModels, newerApiModels } from './gemini-models'

test('offers what the program lists, but not its own choice', () => {
  const availableModels = [
    { modelId: 'auto', name: 'Auto' },
    { modelId: 'gemini-2.5-pro', name: 'Gemini 2.5 Pro' },
    { modelId: 'gemini-2.5-flash', name: '' },
    { modelId: 7 },
  ]
  expect(cliModels({ availableModels })).toEqual([
    { id: 'gemini-2.5-pro', name: 'Gemini 2.5 Pro' },
    { id: 'gemini-2.5-flash', name: 'gemini-2.5-flash' },
  ])
  expect(cliModels(undefined)).toEqual([])
})

test('adds only main models of a newer generation', () => {
  const model = (id: string, more: object = {}) => ({
    name: `models/${id}`,
    displayName: id.toUpperCase(),
    supportedGenerationMethods: ['generateContent'],
    thinking: true,
    ...more,
  })
  // The offered list below has major version 2, so 3 and 10 pass, compared as numbers, while 2.9
  // does not. The preview fails the name pattern because of its second suffix, and the rest lack
  // `thinking`, `generateContent` or the `gemini-` name.
  const models = [
    model('gemini-3-pro'),
    model('gemini-10.1-flash', { displayName: undefined }),
    model('gemini-2.9-pro'),
    model('gemini-3-pro-preview'),
    model('gemini-3-flash', { thinking: undefined }),
    model('gemini-3-embed', { supportedGenerationMethods: ['embedContent'] }),
    model('gemma-4-pro'),
  ]
  const offered = [{ id: 'gemini-2.5-pro', name: '' }]
  expect(newerApiModels(offered, { models })).toEqual([
    { id: 'gemini-3-pro', name: 'GEMINI-3-PRO' },
    { id: 'gemini-10.1-flash', name: 'gemini-10.1-flash' },
  ])
  expect(newerApiModels(offered, null)).toEqual([])
})
