import { IMAGE_DIR } from '@pelmoria/contract'
import { startImageProviders } from '../../image-providers'
import type { DemoPart } from '../demo-part'

const TOOL = 'mcp__pelmoria-image__image_'
const NAME = '딸기 라테'

const node = (id: string, kind: string, params: object, model?: string) => ({ id, kind, params, model })
const edge = (from: string, to: string, port: string) => ({ from, to, port })

/** A picture that costs money, and its headline and two sizes, which do not. */
const BANNER = {
  title: '딸기 라테 광고',
  nodes: [
    node(
      'photo',
      'generate',
      { prompt: '연분홍 벽 앞에 놓인 딸기 라테 한 잔, 아침 햇살', quality: 'medium' },
      'openai/gpt-image-1-mini',
    ),
    node('headline', 'text', { text: '딸기가 반, 우유가 반', y: 0.68, bold: true }),
    node('wide', 'crop', { aspect: '16:9' }),
    node('square', 'output', { name: '정사각형' }),
    node('banner', 'output', { name: '배너' }),
  ],
  edges: [
    edge('photo', 'headline', 'image'),
    edge('headline', 'square', 'image'),
    edge('headline', 'wide', 'image'),
    edge('wide', 'banner', 'image'),
  ],
}

/** The services that make pictures, clips and sounds. They take any key, but Kling only its `KLING_KEY`. */
export const imageProviders: DemoPart = {
  start: async () => (await startImageProviders({ record: false })).env,
  async seed({ call }) {
    for (const id of ['image', 'video'] as const) await call('apps.install', { id })
    // The account's credits pay, since the demo has no keys. A small limit brings the card with the price.
    for (const provider of ['openai', 'google'] as const) {
      await call('image.setKeySource', { provider, source: 'credits' })
    }
    await call('image.setSettings', { conversationCapUsd: 0.01 })
  },
  scenes: [
    {
      sentence: '딸기 라테 광고 이미지를 만들어 줘',
      shows:
        'a generation graph beside the chat, whose price the card names; change its headline and run it again',
      steps: [
        { tool: `${TOOL}graph_create`, input: { name: NAME, graph: BANNER } },
        { tool: `${TOOL}run`, input: { name: NAME } },
        { tool: `${TOOL}results`, input: { name: NAME, wait_seconds: 60 } },
        ({ results }) =>
          `광고 이미지를 두 크기로 만들었어요. 크레딧 ${/cost (\S+)/.exec(results[2] ?? '')?.[1]}를 썼어요.\n\n![배너](<${IMAGE_DIR}/outputs/${NAME}/배너.png>)`,
      ],
      expected: '광고 이미지를 두 크기로 만들었어요.',
    },
  ],
}
