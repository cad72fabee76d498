/*
 * Runs the real agent against a scripted model, to check that the slides skill reaches it and that
 * a deck it writes is noticed. Each model request gets the next scripted step, while the engine's
 * listener approves what the agent asks for and collects events for the checks at the end.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { Answer } from '@pelmoria/stand-ins/model'
import { exampleDeckDir } from '@pelmoria/stand-ins/slides'
import { expect, test, vi } from 'vitest'
import { openEngine } from '../../testing/open-engine'
import { realClaude } from '../../testing/real-claude'
import { deckDir } from './deck-paths'

/**
 * Two slides are copied, which is the count expected at the end. The example's 03.html is read but
 * not written.
 */
const FILES = ['deck.json', 'theme.css', '01.html', '02.html']

test('the real agent gets the slides skill and its example, and the deck that it writes is reported', async () => {
  let step = 0
  const { root, model, startChild } = await realClaude((): Answer => {
    // The model knows the skill's folder only from what the program tells it.
    const [, skillDir] =
      /Base directory for this skill: (.+?)\\n/.exec(JSON.stringify(model.requests.at(-1))) ?? []
    const writes = FILES.map((name) => ({
      tool: 'Write',
      input: {
        file_path: path.join(deckDir(path.join(root, 'assistant'), 'q3'), name),
        content: readFileSync(path.join(exampleDeckDir(), name), 'utf8'),
      },
    }))
    // The list is built anew for each request, so the Read step gets the folder that the Skill
    // step has just made known. Before that, `skillDir` is undefined, which does no harm because
    // the first request uses only the Skill step.
    const steps = [
      { tool: 'Skill', input: { skill: 'pelmoria:slidepelmoria' } },
      { tool: 'Read', input: { file_path: `${skillDir}/example/03.html` } },
      ...writes,
    ]
    // After the six steps, the closing text ends the turn, and the wait below looks for that text.
    return steps[step++] ?? '만들었어요'
  })
  const engine = openEngine(root, { startChild })
  const changed: string[] = []
  const asked: string[] = []
  engine.onEvent((event) => {
    if (event.type === 'slides.changed') changed.push(event.sessionKey)
    if (event.type !== 'approval.requested') return
    asked.push(JSON.stringify(event.approval))
    void engine.call('approval.decide', { id: event.approval.id, decision: 'approve' })
  })

  await engine.call('zun.send', { text: '3분기 발표자료를 만들어 줘' })
  const { key } = await vi.waitFor(async () => {
    const history = await engine.call('zun.history', {})
    expect(history.messages.at(-1)?.text).toBe('만들었어요')
    return history
  }, 50_000)
  expect(JSON.stringify(model.requests[0])).toContain('pelmoria:slidepelmoria')
  const told = JSON.stringify(model.requests.at(-1)?.messages)
  expect(told).toContain('What makes a slide good')
  expect(told).toContain('세 분기 연속 올랐고')
  // Using the skill and reading its example must not ask the person for approval.
  expect(asked.filter((card) => card.includes('slidepelmoria'))).toEqual([])

  // Nothing has listed the folder yet: the message alone started the watch.
  await vi.waitFor(() => expect(changed).toContain(key))
  const { decks } = await engine.call('slides.decks', { sessionKey: key })
  expect(decks).toMatchObject([{ name: 'q3', title: '새벽장 3분기 보고', slides: 2 }])
})
