/*
 * Tests the image tools from the agent's side: a client connects to a real tool server over an
 * image service opened for tests, and the checks read the answers that an agent would get. One
 * test follows a graph from writing to its picture, one covers a PC without the video app, and one
 * validates the example graphs in the skill files.
 */
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { parseJson } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { openImageService, PAINTER } from '../../../testing/image-service'
import { connectTo } from '../../../testing/tool-client'
import { validateGraph } from '../graph-files/validate-graph'
import { imageMcpFor } from './image-tools'

/**
 * Opens a service, its tool server and a connected client. The video app counts as installed
 * unless a test says otherwise, and the other options go on to openImageService.
 */
const open = async ({
  video = true,
  ...given
}: Parameters<typeof openImageService>[0] & { video?: boolean } = {}) => {
  const opened = openImageService(given)
  const { service, cwd } = opened
  const server = await imageMcpFor('pelmoria-image', { service, sessionKey: 'a', cwd, video })
  const agent = await connectTo(server)
  const call = async (name: string, input: object = {}) => {
    const { content, isError } = await agent.callTool({ name, arguments: { ...input } })
    const items = content as { type: string; text?: string; mimeType?: string }[]
    // Pictures have no text, so their MIME type stands in for them. A report with one preview
    // reads as its text followed by 'image/jpeg'.
    return { texts: items.map(({ text, mimeType }) => text ?? mimeType), isError }
  }
  /** Prices and approves a call, as the permission check of a conversation does. */
  const allow = async (input: object) => (await service.requests.estimateLine('a', cwd, input))?.allowed?.()
  return { ...opened, agent, call, allow }
}

/**
 * The smallest graph that costs something: a prompt feeds one generate node, so a run makes one
 * model call for $0.100.
 */
const graph = {
  nodes: [
    { id: 'words', kind: 'prompt', params: { text: 'a cup' } },
    { id: 'cup', kind: 'generate', model: PAINTER },
  ],
  edges: [{ from: 'words', to: 'cup', port: 'prompt' }],
}

// The steps build on each other in one folder, so their order matters: the second create fails
// because of the first, and the results are empty until a run has started.
test('an agent writes a graph, runs it once it is allowed, and sees what came out', async () => {
  const { call, allow, cwd } = await open()
  const create = { name: 'ad', graph }
  const file = path.join(cwd, '.pelmoria', 'image', 'ad.json')
  expect(await call('image_graph_create', create)).toMatchObject({
    texts: [`Saved graph "ad" (${file}). A run now would call models 1 time(s), estimated $0.100.`],
  })
  expect(await call('image_graph_create', create)).toMatchObject({
    isError: true,
    texts: [expect.stringContaining('already exists — use image_graph_edit')],
  })
  expect((await call('image_results')).texts).toEqual(['no runs yet'])

  // Nobody has allowed this run yet, so it must fail.
  expect(await call('image_run', { name: 'ad' })).toMatchObject({ isError: true })
  // Allows the same input that the next call sends, with an empty on as models tend to send it.
  await allow({ name: 'ad', on: '' })
  const { texts } = await call('image_run', { name: 'ad', on: '' })
  // Takes the run id out of the answer, to check below that the results belong to this run.
  const [, id] =
    /^Started run (\w+) of "ad" \(estimated \$0\.100\)\. Call image_results/.exec(texts[0] ?? '') ?? []
  // The empty run_id makes the handler look the run up by the graph name, and the 900 seconds are
  // cut to 590.
  const results = await call('image_results', { name: 'ad', run_id: '', wait_seconds: 900 })
  expect(results.texts).toEqual([
    expect.stringMatching(
      new RegExp(
        `^run ${id} of "ad": done · cost \\$0\\.100 .*\\n- words: done\\n- cup: done \\$0\\.100\\n  /.+\\.png$`,
      ),
    ),
    'image/jpeg',
  ])
})

test('without the video app there are no video nodes, and the agent knows how to get them', async () => {
  const { agent, call, cwd } = await open({ video: false })
  expect(agent.getInstructions()).toContain('VideoPelmoria is not installed on this PC')
  // The kind trim appears twice but must be named once in the error.
  const film = { nodes: ['trim', 'concat', 'trim'].map((kind, i) => ({ id: `${i}`, kind })) }
  expect(await call('image_graph_create', { name: 'film', graph: film })).toEqual({
    isError: true,
    texts: [expect.stringMatching(/^VideoPelmoria is not installed .* \(trim, concat\)$/)],
  })
  // The shots are empty, but the missing app is reported before the story is compiled.
  expect((await call('video_story', { name: 'film', story: { shots: [] } })).isError).toBe(true)
  // Reading must throw, which shows that neither refused call wrote a file.
  expect(() => readFileSync(path.join(cwd, '.pelmoria', 'image', 'film.json'))).toThrow()
})

test.each(['imagepelmoria', 'videopelmoria'])('the example of the skill %s is a valid graph', (skill) => {
  const file = new URL(`../../../../../plugins/pelmoria/skills/${skill}/SKILL.md`, import.meta.url)
  // Takes the first json block of the skill file. The s flag lets the dot match line breaks, and
  // the lazy match stops at the first closing fence.
  const [, example = ''] = /```json\n(.+?)\n```/s.exec(readFileSync(file, 'utf8')) ?? []
  // The result may hold only a graph, so a validation error fails the test.
  expect(validateGraph(parseJson(example))).toEqual({ graph: expect.anything() })
})
