// The page of a conversation with generation graphs, which a simulated engine returns.
import type {
  FlowEdge,
  FlowGraph,
  FlowNode,
  FlowRun,
  FlowRunNode,
  GraphEntry,
  ImageModelView,
  NodeKindName,
  ResultEntry,
  ValueType,
} from '@pelmoria/contract'
import type { Page } from 'playwright-core'
import type { Answers, ApplicationPage } from './application-page'
import { openOtherPc, PHONE } from './other-pc-page'
import { samplePng } from './sample-png'

/**
 * Copies `params` one level deep, so nodes made from one object do not share it. Without a model
 * the key is absent, not undefined.
 */
const node = (id: string, kind: NodeKindName, params: object = {}, model?: string): FlowNode => ({
  id,
  kind,
  params: { ...params },
  where: 'cloud',
  ...(model && { model }),
})

/** Edges written as "from>to.port:type". */
const edges = (...lines: string[]): FlowEdge[] =>
  lines.map((line) => {
    // "title>mend.image" becomes title, mend and image, and the missing fourth part makes its type
    // "image". "area>mend.mask:mask" has the type "mask". An id must not contain any of the three
    // separators, or the later parts would shift.
    const [from = '', to = '', port = '', type = 'image'] = line.split(/[>.:]/)
    return { from, to, port, type: type as ValueType }
  })

const DRAW = 'openai/gpt-image-2'
const FILM = 'fal/wan-3'

/** An advertisement in three variants, each from the same photo and prompt. */
const AD: FlowGraph = {
  title: '딸기 크림빵 광고',
  nodes: [
    node('photo', 'input', { path: 'photos/cream-bread.jpg' }),
    node('idea', 'prompt', { text: '아침 햇살이 드는 창가, 갓 구운 딸기 크림빵, 잡지 광고 느낌' }),
    ...['a', 'b', 'c'].map((id) =>
      node(`ad_${id}`, 'generate', { quality: 'high', size: '1024x1024' }, DRAW),
    ),
    node('save', 'output', { name: '광고' }),
  ],
  edges: edges(
    ...['a', 'b', 'c'].flatMap((id) => [
      `photo>ad_${id}.image`,
      `idea>ad_${id}.prompt:text`,
      `ad_${id}>save.image`,
    ]),
  ),
}

/** A poster of a base, two layers, a text and a mended part. */
const POSTER: FlowGraph = {
  title: '봄 행사 포스터',
  nodes: [
    node('sky', 'input', { path: 'photos/sky.png' }),
    node('bread', 'input', { path: 'photos/bread.png' }),
    node('badge', 'input', { path: 'photos/badge.png' }),
    node('stack', 'composite', {
      layer1: { x: 0.5, y: 0.62, scale: 0.55 },
      layer2: { x: 0.8, y: 0.22, scale: 0.24, opacity: 0.9 },
    }),
    node('title', 'text', {
      text: '봄, 딸기\n크림빵',
      size: 0.11,
      y: 0.2,
      x: 0.36,
      bold: true,
      outline: '#7a2048',
    }),
    node('area', 'mask', {
      shapes: [
        { type: 'ellipse', x: 0.3, y: 0.45, w: 0.4, h: 0.32 },
        {
          type: 'stroke',
          points: [
            [0.15, 0.85],
            [0.4, 0.9],
            [0.8, 0.84],
          ],
          width: 0.06,
        },
      ],
    }),
    node('mend', 'inpaint', { prompt: '딸기를 더 크고 싱싱하게', feather: 12, quality: 'high' }, DRAW),
    node('save', 'output', { name: '포스터', doc: '봄 행사' }),
  ],
  edges: edges(
    'sky>stack.base',
    'bread>stack.layer1',
    'badge>stack.layer2',
    'stack>title.image',
    'title>area.image',
    'title>mend.image',
    'area>mend.mask:mask',
    'mend>save.image',
  ),
}

/**
 * Each row holds the action, dialogue, size and movement of a shot, and its position decides the
 * rest. The third row becomes s_1-3 with a duration of 6, from 4 + 2. An empty dialogue leaves
 * that parameter out of the node.
 */
const SHOTS = [
  ['새벽, 제빵사가 불을 켜요', '오늘도 시작이에요', 'wide', 'dolly_in'],
  ['반죽 위로 밀가루가 내려앉아요', '', 'close_up', 'static'],
  ['첫 손님이 크림빵을 받아 들고 웃어요', '와, 따뜻해!', 'medium', 'orbit_left'],
] as const

/** A film of three shots. */
const STORY: FlowGraph = {
  title: '새벽 빵집',
  nodes: [
    node('c_baker', 'card', { role: 'character', name: '제빵사 민아', text: '앞치마를 두른 30대 제빵사' }),
    ...SHOTS.map(([action, dialogue, size, move], at) =>
      node(`s_1-${at + 1}`, 'shot', {
        scene: 1,
        shot: at + 1,
        duration: 4 + at,
        action,
        ...(dialogue && { dialogue }),
        size,
        move,
        lens: 35,
      }),
    ),
    ...SHOTS.map((_, at) => node(`k_1-${at + 1}`, 'generate', { size: '1536x1024' }, DRAW)),
    ...SHOTS.map((_, at) => node(`v_1-${at + 1}`, 'image_to_video', { resolution: '720p' }, FILM)),
    node('cut', 'concat'),
    node('film', 'video_output', { name: '새벽 빵집' }),
  ],
  edges: edges(
    ...SHOTS.flatMap((_, at) => {
      // Must give the same suffix as the node ids above, since edges find nodes only by id. For
      // the second shot it is "1-2": s_1-2 feeds its text to k_1-2 and v_1-2, the picture of k_1-2
      // goes to v_1-2, and that film goes to the cut.
      const id = `1-${at + 1}`
      return [
        `c_baker>s_${id}.card:text`,
        `s_${id}>k_${id}.prompt:text`,
        `s_${id}>v_${id}.prompt:text`,
        `k_${id}>v_${id}.image`,
        `v_${id}>cut.video:video`,
      ]
    }),
    'cut>film.video:video',
  ),
}

/**
 * These objects are shared by everything that imports them, so a test that needs a different graph
 * should copy one instead of changing it.
 */
export const GRAPHS = { ad: AD, poster: POSTER, story: STORY }

export const graphEntry = (
  name: string,
  graph: FlowGraph | null,
  more: Partial<GraphEntry> = {},
): GraphEntry => ({
  name,
  graph,
  updatedAt: 1,
  ...more,
})

/**
 * DRAW and FILM must stay in this list, and the quality, size and resolution that the graphs above
 * use must stay among their values. The others add different cases: a model whose key is not set,
 * and a local one that costs nothing and cannot edit.
 */
const MODELS: ImageModelView[] = [
  {
    id: DRAW,
    provider: 'openai',
    label: 'GPT Image 2',
    edits: true,
    defaultUsd: 0.042,
    keySet: true,
    params: {
      quality: { type: 'enum', values: ['low', 'medium', 'high'], default: 'medium' },
      size: { type: 'enum', values: ['1024x1024', '1536x1024', '1024x1536'], default: '1024x1024' },
      n: { type: 'int', min: 1, max: 4, default: 1 },
    },
  },
  {
    id: 'google/nano-banana-2',
    provider: 'google',
    label: 'Nano Banana 2',
    edits: true,
    defaultUsd: 0.039,
    keySet: false,
    params: { aspect_ratio: { type: 'enum', values: ['1:1', '16:9'], default: '1:1' } },
  },
  {
    id: 'local/flux-schnell',
    provider: 'local',
    label: 'FLUX.1 schnell',
    edits: false,
    defaultUsd: 0,
    keySet: true,
    where: 'local',
    params: { width: { type: 'int', min: 256, max: 2048, default: 1024 } },
  },
  {
    id: FILM,
    provider: 'fal',
    label: 'Wan 3',
    edits: false,
    defaultUsd: 0.25,
    keySet: true,
    output: 'video',
    videoNodes: ['image_to_video', 'text_to_video'],
    params: { resolution: { type: 'enum', values: ['480p', '720p'], default: '720p' } },
  },
]

/** A colour of its own for each file. */
const tint = (file: string) => {
  // The remainder keeps `n` from 0 to 96, and the same name always gives the same colour. "a" has
  // the code 97, so `n` is 0 and the colour 180, 120, 90. "b" gives 1 and 190, 140, 135. The
  // channels reach at most 240, 200 and 180, within the range of a byte.
  let n = 0
  for (const letter of file) n = (n * 31 + letter.charCodeAt(0)) % 97
  return [180 + (n % 7) * 10, 120 + (n % 5) * 20, 90 + (n % 3) * 45] as const
}

const SKY = [
  [255, 214, 190],
  [250, 160, 178],
] as const
const DUSK = [
  [60, 72, 130],
  [255, 190, 140],
] as const
const BREAD = [232, 178, 110] as const
/**
 * The first match wins, so the pattern that accepts any character must stay last.
 * results/k_1-1.png and results/cut.mp4 get the wide dusk picture, while results/title.png falls
 * through to the square one.
 */
const PICTURES: [file: RegExp, (file: string) => string][] = [
  [/sky$/, () => samplePng({ width: 800, height: 1000, sky: SKY, disc: [255, 236, 214] })],
  [/bread$/, () => samplePng({ width: 600, height: 480, disc: BREAD })],
  [/badge$/, () => samplePng({ width: 300, height: 300, disc: [200, 241, 53] })],
  [/^results\/(k|v|cut)/, (file) => samplePng({ width: 480, height: 270, sky: DUSK, disc: tint(file) })],
  [/./, (file) => samplePng({ width: 640, height: 640, sky: SKY, disc: tint(file) })],
]

/**
 * Returns a PNG in base64 for a film's file name too, so it serves as the preview of both kinds of
 * result.
 */
export const pictureOf = (file: string): string => {
  for (const [name, draw] of PICTURES) if (name.test(file)) return draw(file)
  // An empty name matches no pattern, not even the last, and so gives an empty string.
  return ''
}

/**
 * A run in which every node of the graph has the given state, or is done. Nodes that generate something have a file
 * each.
 */
export const runOf = (
  name: string,
  graph: FlowGraph,
  nodes: Record<string, Partial<FlowRunNode>> = {},
  more: Partial<FlowRun> = {},
): FlowRun => ({
  id: `run-${name}`,
  graph: name,
  status: 'done',
  startedAt: new Date(2027, 2, 7, 9, 5).getTime(),
  endedAt: null,
  estimateUsd: 0.126,
  costUsd: 0.126,
  by: 'ai',
  nodes: Object.fromEntries(
    graph.nodes.map(({ id, kind, model }): [string, FlowRunNode] => {
      // A `concat` node has no model but still makes a film, so its kind is checked as well. In
      // STORY, k_1-1 gets a .png, and v_1-1 and cut get an .mp4.
      const film = model === FILM || kind === 'concat'
      // A kind that is not in this list gets a file, so a new kind that makes nothing must be
      // added here.
      const made = ['input', 'prompt', 'card', 'shot', 'output', 'video_output'].includes(kind)
        ? []
        : [`results/${id}.${film ? 'mp4' : 'png'}`]
      // The given values are spread over the defaults. A node that is only marked as failed
      // therefore keeps its file and its cost. An id that is not in the graph has no effect.
      return [id, { state: 'done', costUsd: model ? 0.042 : 0, files: made, ...nodes[id] }]
    }),
  ),
  ...more,
})

/**
 * Takes files only from nodes that are done or cached, which is why a failed node's default file
 * never shows up as a result. Every result carries the start time of its run.
 */
const resultsOf = ({ id, graph, startedAt, nodes }: FlowRun): ResultEntry[] =>
  Object.entries(nodes).flatMap(([nodeId, { files = [], state }]) =>
    state === 'done' || state === 'cached'
      ? files.map((file) => ({ file, graph, nodeId, runId: id, preview: pictureOf(file), at: startedAt }))
      : [],
  )

/**
 * The answers read these fields at each request, so a test can assign new graphs or runs while the
 * page is open.
 */
export interface GraphFolder {
  graphs: GraphEntry[]
  runs?: FlowRun[]
  /**
   * If left out, the results are derived from the runs. An empty array counts as given and means
   * that there are none. A request with `light` gets none in either case.
   */
  results?: ResultEntry[]
}

/** An engine with the image and video apps and these graphs, which a test may change. */
export const withGraphs = (folder: GraphFolder): Answers => ({
  'apps.list': () => ({
    apps: (['image', 'video'] as const).map((id) => ({
      id,
      name: id,
      description: '',
      needs: [],
      installed: true,
    })),
  }),
  'image.list': ({ light }) => ({
    dir: '/가게/.pelmoria/image',
    graphs: folder.graphs,
    runs: folder.runs ?? [],
    results: light ? [] : (folder.results ?? (folder.runs ?? []).flatMap(resultsOf)),
    spend: { todayUsd: 0.252, dailyCapUsd: 5, conversationUsd: 0.126, conversationCapUsd: 2 },
  }),
  'image.models': () => ({ models: MODELS, keys: [], videoKeys: [] }),
  'image.pcs': () => ({ pcs: [] }),
  'image.estimate': () => ({ usd: 0.126, paidNodes: [], missingKeys: [] }),
  'image.read': ({ file }) => ({ mediaType: 'image/png', data: pictureOf(file) }),
})

export const openGraphs = async (
  app: ApplicationPage,
  folder: GraphFolder,
  { tab = 'ImagePelmoria', answers = {} }: { tab?: string; answers?: Answers } = {},
): Promise<Page> => {
  // `answers` comes last, so it replaces the standard answer with the same name.
  const page = await app.openConversation({ ...withGraphs(folder), ...answers })
  await page.getByRole('tab', { name: tab }).click()
  return page
}

/**
 * The common start of the poster screens below: a failed run, a second graph without a run, an
 * estimate above the day's limit with a missing key, a PC that is offline, and one room to share
 * with.
 */
const openPoster = (app: ApplicationPage) => {
  // `as const` keeps "failed" as a literal type. As a plain string it would not fit the state of a
  // node.
  const bad = { mend: { state: 'failed', error: '글이 거절됐어요' } } as const
  // The run's status has to be given separately, because `runOf` does not derive it from the nodes
  // and would say "done".
  const run = runOf('poster', GRAPHS.poster, bad, { status: 'failed', creditUsd: 0.042 })
  return openGraphs(
    app,
    { graphs: [graphEntry('poster', GRAPHS.poster), graphEntry('ad', GRAPHS.ad)], runs: [run] },
    {
      answers: {
        'image.estimate': () => ({
          usd: 3,
          paidNodes: [],
          missingKeys: ['google'],
          overCap: 'day',
          creditUsd: 2,
        }),
        'image.pcs': () => ({ pcs: [{ id: 'laptop', name: '노트북', online: false }] }),
        'rooms.call': () => ({ result: [{ id: 'r', name: '빵집', members: 3 }] }),
      },
    },
  )
}

/**
 * The waits at the end of these functions keep a caller from looking at the page before the last
 * click has taken effect.
 */
export const GENERATION_SCREENS: Record<string, (app: ApplicationPage) => Promise<Page>> = {
  'the image app without a graph': async (app) => {
    const page = await openGraphs(app, { graphs: [] })
    await page.getByText('아직 그래프가 없어요.').waitFor()
    return page
  },

  'a graph with layers to place': async (app) => {
    const page = await openPoster(app)
    await app.button(/^합성 · stack/).click()
    await app.button('layer1 옮기기').waitFor()
    return page
  },

  'a graph with a mask to paint': async (app) => {
    const page = await openPoster(app)
    await app.button(/^마스크 · area/).click()
    await page.getByLabel('브러시 굵기').waitFor()
    return page
  },

  'a node that calls a model, with unsaved words': async (app) => {
    const page = await openPoster(app)
    await app.button(/^부분 다시 그리기/).click()
    await page.getByLabel('추가 지시').fill('딸기를 더 크게')
    // Nothing presses this button, so the words stay unsaved on the returned page.
    await app.button('저장').waitFor()
    return page
  },

  'the choice of a room for pictures': async (app) => {
    const page = await openPoster(app)
    await app.button('방에 공유').click()
    await app.button('빵집').waitFor()
    return page
  },

  'a result as large as the window': async (app) => {
    const page = await openPoster(app)
    // This file exists because `runOf` gives the "title" node a result by default. The "mend" node
    // could not be used here, since its failure keeps its file out of the results.
    await app.button('results/title.png 크게 보기').click()
    await page.getByRole('dialog').getByRole('img').waitFor()
    return page
  },

  'a film with an open shot': async (app) => {
    const film = { graphs: [graphEntry('story', GRAPHS.story)], runs: [runOf('story', GRAPHS.story)] }
    const page = await openGraphs(app, film, { tab: 'VideoPelmoria' })
    // Cut 1-1 is scene 1, shot 1, which comes from the first row of SHOTS.
    await app.button('컷 1-1 고치기').click()
    return page
  },

  "the pictures of another PC's conversation": async (app) => {
    const page = await openOtherPc(
      app,
      withGraphs({ graphs: [graphEntry('ad', GRAPHS.ad)], runs: [runOf('ad', GRAPHS.ad)] }),
    )
    // The window shrinks after the conversation has opened but before the click, so the dialog
    // opens at the size of a phone.
    await page.setViewportSize(PHONE)
    await app.button('이미지 1').click()
    await page.getByRole('dialog').getByText('실행 기록').waitFor()
    return page
  },
}
