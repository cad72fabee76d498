// The cards of the image and video apps with their setup, with a simulated engine.
import type {
  AppId,
  CreditBalance,
  FfmpegStatus,
  ImageSettings,
  LocalImageStatus,
  LocalModelView,
  ModelList,
} from '@pelmoria/contract'
import type { Page } from 'playwright-core'
import type { Answers, ApplicationPage } from './application-page'

const apps = (...installed: AppId[]) => ({
  apps: (
    [
      ['image', 'ImagePelmoria', 'AI와 이미지를 만들고 고쳐요.', '모델 키'],
      ['video', 'VideoPelmoria', 'AI와 영상을 만들고 이어요.', 'ffmpeg'],
    ] as const
  ).map(([id, name, description, need]) => ({
    id,
    name,
    description,
    needs: [need],
    installed: installed.includes(id),
  })),
})

const model = (id: string, label: string, more: Partial<LocalModelView>): LocalModelView => ({
  id,
  label,
  bytes: 31e9,
  vramGb: 12,
  license: 'Apache 2.0',
  licenseUrl: 'https://models.example/z-image',
  licenseNote: '상업적으로도 쓸 수 있어요',
  gated: false,
  state: 'missing',
  progress: null,
  error: null,
  ...more,
})

export const localStatus = (more: Partial<LocalImageStatus> = {}): LocalImageStatus => ({
  supported: true,
  device: 'cuda',
  gpu: 'NVIDIA GeForce RTX 4070 Ti SUPER',
  vramGb: 16,
  warnings: [],
  uv: true,
  root: '/home/me/.local/share/pelmoria/image-local',
  modelsRoot: '/home/me/.local/share/pelmoria/image-local/models',
  freeBytes: 812e9,
  envBytes: 6.2e9,
  installed: null,
  removable: false,
  phase: 'idle',
  step: null,
  log: [],
  error: null,
  worker: 'stopped',
  token: false,
  models: [
    model('z', 'Z-Image Turbo', { state: 'downloading', progress: 0.429 }),
    model('flux', 'FLUX.1 schnell', { gated: true, licenseNote: '약관에 동의한 계정의 토큰으로 받아요' }),
    model('sd', 'Stable Diffusion 1.5', { bytes: 2.7e9, vramGb: 4, state: 'ready' }),
  ],
  ...more,
})

export const INSTALLED = { device: 'cuda', torch: '2.9.1', at: 1 } as const

export const ffmpegStatus = (more: Partial<FfmpegStatus> = {}): FfmpegStatus => ({
  path: null,
  source: null,
  version: null,
  installable: true,
  phase: 'idle',
  error: null,
  bytes: 29_498_237,
  ...more,
})

const credits = (more: Partial<CreditBalance>): CreditBalance => ({
  available: true,
  signedIn: true,
  balanceUsd: null,
  marginPercent: 5,
  entries: [],
  ...more,
})

export const LIMITS: ImageSettings = {
  dailyCapUsd: 5,
  conversationCapUsd: 10,
  remote: { accept: true, autoUsd: 0 },
}
export const KEYS: ModelList = {
  models: [],
  keys: [
    { provider: 'openai', set: true, source: 'byok' },
    { provider: 'google', set: false, source: 'credits' },
  ],
  videoKeys: [
    { provider: 'byteplus', set: false },
    { provider: 'kling', set: false },
    { provider: 'fal', set: true },
  ],
}

/** Opens the apps screen. The given apps are installed. */
export const openAppSetup = async (
  app: ApplicationPage,
  installed: AppId[],
  answers: Answers = {},
): Promise<Page> => {
  const page = await app.open({
    'apps.list': () => apps(...installed),
    'image.models': () => KEYS,
    'image.credits': () => credits({ balanceUsd: 12.5 }),
    'image.settings': () => LIMITS,
    'image.local.status': () => localStatus(),
    'video.ffmpeg.status': () => ffmpegStatus(),
    'video.blender.status': () => ({ path: null, version: null }),
    ...answers,
  })
  await app.button('앱').click()
  return page
}

export const APP_SETUP_SCREENS: Record<string, (app: ApplicationPage) => Promise<Page>> = {
  'the setup of the image app': async (app) => {
    const page = await openAppSetup(app, ['image'], {
      'image.local.status': () =>
        localStatus({
          installed: INSTALLED,
          removable: true,
          warnings: ['GPU 메모리가 6GB예요 — SD 1.5는 편하게 돌지만 FLUX·Z-Image는 일부를 RAM으로 옮겨요'],
        }),
      'image.setKey': () => Promise.reject(new Error('이 PC의 키체인을 열지 못해 키를 보관할 수 없어요')),
      'image.local.cancel': () => Promise.reject(new Error('멈추지 못했어요')),
    })
    await page.getByLabel('OpenAI (GPT Image) 키').fill('sk-1')
    await app.button('키 저장').first().click()
    await page.getByText('이 PC의 키체인을').waitFor()
    await page.getByLabel('하루 한도').fill('3')
    await app.button('지우기…').click()
    return page
  },

  'the setup of the image app while it installs': async (app) => {
    const page = await openAppSetup(app, ['image'], {
      'image.credits': () => credits({ signedIn: false }),
      'image.local.status': () =>
        localStatus({
          phase: 'installing',
          step: 'PyTorch를 받는 중',
          log: Array.from({ length: 30 }, (_, n) => `Downloading torch (${n * 80} MiB of 2.4 GiB)`),
        }),
    })
    await page.getByText('PyTorch를 받는 중').waitFor()
    return page
  },

  'the setup of the image app without uv': async (app) => {
    const page = await openAppSetup(app, ['image'], {
      'image.models': () => ({ ...KEYS, keys: KEYS.keys.map((key) => ({ ...key, source: 'byok' })) }),
      'image.credits': () => credits({ available: false, signedIn: false }),
      'image.local.status': () =>
        localStatus({ uv: false, device: 'cpu', gpu: null, vramGb: null, error: '설치를 멈췄어요' }),
    })
    await page.getByText('uv가 없어서').waitFor()
    return page
  },

  'the setup of the video app': async (app) => {
    const page = await openAppSetup(app, ['video'])
    await page.getByText('blender가 PATH에').waitFor()
    return page
  },

  'the setup of both apps': async (app) => {
    const page = await openAppSetup(app, ['image', 'video'], {
      'image.local.status': () =>
        localStatus({ supported: false, reason: '이 운영체제(freebsd)에서는 로컬 워커를 쓸 수 없어요' }),
      'video.ffmpeg.status': () =>
        ffmpegStatus({
          path: '/home/me/.local/share/pelmoria/tools/ffmpeg/ffmpeg-linux-x86_64-v7.1',
          source: 'installed',
          version: '7.1',
        }),
      'video.blender.status': () => ({ path: '/usr/bin/blender', version: '4.5.3' }),
    })
    await page.getByText('이 PC의 Blender를').waitFor()
    return page
  },
}
