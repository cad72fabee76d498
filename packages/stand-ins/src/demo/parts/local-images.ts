/*
 * Prepares a model on this PC and scripts a request that draws with it. The scene first lists the
 * models and creates the graph only if `MODEL` is among them; otherwise it asks the person to
 * install the runtime.
 */
import path from 'node:path'
import { writeLocalModel } from '../../local-images'
import { writeUv } from '../../python'
import type { DemoPart } from '../demo-part'

const TOOL = 'mcp__pelmoria-image__image_'
/**
 * Ties three places together: the model that seeding writes, the one the graph asks for, and the
 * text searched for in the list of models.
 */
const MODEL = 'local/sd15'
const NAME = '언덕 풍경'

/**
 * `n: 2` is what makes the answer's "두 장" true, so change them together.
 */
const HILLS = {
  nodes: [
    { id: 'hills', kind: 'generate', params: { prompt: '해가 뜬 언덕', steps: 5, n: 2 }, model: MODEL },
    { id: 'save', kind: 'output', params: { name: '언덕' } },
  ],
  edges: [{ from: 'hills', to: 'save', port: 'image' }],
}

/** Pictures generated on this PC. The runtime installs in seconds, and one model is already there. */
export const localImages: DemoPart = {
  hints: [
    'Open "앱", "ImagePelmoria", and install the runtime for pictures on this PC: here it takes seconds (needs python3). Then ask for "언덕 풍경" above.',
  ],
  async start({ home }) {
    if (process.platform !== 'win32') await writeUv(path.join(home, 'tools')) // replaces the "uv" that does nothing
    // This part adds nothing to the environment.
    return {}
  },
  seed: (_engine, { data }) => writeLocalModel(data, MODEL),
  scenes: [
    {
      sentence: '언덕 풍경을 이 PC에서 그려 줘',
      shows: 'a model on this PC draws for free, once its runtime is installed (needs python3)',
      steps: [
        { tool: `${TOOL}models`, input: {} },
        ({ results }) =>
          results[0]?.includes(MODEL)
            ? { tool: `${TOOL}graph_create`, input: { name: NAME, graph: HILLS } }
            : '먼저 "앱"의 ImagePelmoria에서 로컬 GPU 워커를 설치해 주세요. 데모에서는 몇 초면 돼요.',
        { tool: `${TOOL}run`, input: { name: NAME } },
        { tool: `${TOOL}results`, input: { name: NAME, wait_seconds: 60 } },
        '이 PC에서 두 장을 그렸어요. 비용은 없어요.',
      ],
      expected: '이 PC에서 두 장을 그렸어요.',
    },
  ],
}
