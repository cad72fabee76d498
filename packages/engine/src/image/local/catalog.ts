import { FLUX_SCHNELL_FILES, SD15_FILES, type WeightFile, Z_IMAGE_TURBO_FILES } from './weight-files'

/** A model that runs on this PC. */
export interface LocalModel {
  /** The id in graphs. */
  id: string
  /** The name of the model's folder. */
  dir: string
  label: string
  /** The repository on the model hub. */
  repo: string
  /** The commit to download. Without it, the repository's latest commit. */
  revision?: string
  license: { name: string; note: string }
  /** The hub gives the files only to an account that has accepted the model's terms. */
  gated: boolean
  /** The variant of the weight files if the repository has several. */
  variant?: string
  dtype: 'bf16' | 'fp16'
  /** GPU memory for full speed. */
  vramGb: number
  steps: number
  maxSteps: number
  guidance: number
  /** Width "x" height; the first is the default. */
  sizes: readonly string[]
  /** Further arguments of the pipeline. */
  extra?: Readonly<Record<string, number>>
  noSafetyChecker?: true
  note: string
  files: readonly WeightFile[]
}

const SIZES_1M = ['1024x1024', '1152x896', '896x1152', '1344x768', '768x1344']

export const LOCAL_MODELS: readonly LocalModel[] = [
  {
    id: 'local/flux-schnell',
    dir: 'flux-schnell',
    label: 'FLUX.1 schnell (이 PC)',
    repo: 'black-forest-labs/FLUX.1-schnell',
    license: {
      name: 'Apache-2.0',
      note: '상업적 사용 가능 · Hugging Face에서 약관 동의 후 토큰이 필요해요',
    },
    gated: true,
    dtype: 'bf16',
    vramGb: 24,
    steps: 4,
    maxSteps: 8,
    guidance: 0,
    sizes: SIZES_1M,
    extra: { max_sequence_length: 256 },
    note: '4단계로 빠르게 · 글자와 구도가 좋아요',
    files: FLUX_SCHNELL_FILES,
  },
  {
    id: 'local/z-image-turbo',
    dir: 'z-image-turbo',
    label: 'Z-Image Turbo (이 PC)',
    repo: 'Tongyi-MAI/Z-Image-Turbo',
    license: {
      name: 'Apache-2.0',
      note: '상업적 사용 가능 · 토큰 없이 받아요',
    },
    gated: false,
    dtype: 'bf16',
    vramGb: 20,
    steps: 9,
    maxSteps: 16,
    guidance: 0,
    sizes: SIZES_1M,
    note: '토큰 없이 쓰는 고품질 모델 · 사진풍과 글자(영어·중국어)에 강해요',
    files: Z_IMAGE_TURBO_FILES,
  },
  {
    id: 'local/sd15',
    dir: 'sd15',
    label: 'Stable Diffusion 1.5 (이 PC)',
    repo: 'stable-diffusion-v1-5/stable-diffusion-v1-5',
    license: {
      name: 'CreativeML OpenRAIL-M',
      note: '상업적 사용 가능 · 라이선스의 사용 제한(불법·유해 용도 금지)을 지켜야 해요',
    },
    gated: false,
    variant: 'fp16',
    dtype: 'fp16',
    vramGb: 4,
    steps: 25,
    maxSteps: 50,
    guidance: 7.5,
    sizes: ['512x512', '768x512', '512x768'],
    noSafetyChecker: true,
    note: '작고 가벼워요(2GB) · GPU 메모리가 적거나 CPU일 때',
    files: SD15_FILES,
  },
]

/** The total size of the model's files. */
export const bytesOf = ({ files }: Pick<LocalModel, 'files'>): number =>
  files.reduce((sum, [, size]) => sum + size, 0)

export const localModel = (id: string, catalog: readonly LocalModel[]): LocalModel | undefined =>
  catalog.find((model) => model.id === id)
