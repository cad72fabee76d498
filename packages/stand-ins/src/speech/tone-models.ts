// Two tiny models that the real speech library runs in place of the trained ones. They tell the two tones apart.
import type { OnnxModel } from './onnx'
import { TONE_HZ } from './voices'

const FILTER = 64

const toneFilter = (hz: number): number[] =>
  Array.from({ length: FILTER }, (_, at) => {
    const hann = 0.5 - 0.5 * Math.cos((2 * Math.PI * at) / (FILTER - 1))
    return (Math.cos((2 * Math.PI * hz * at) / 16_000) * hann) / 16
  })

/** Weights for each class: the level of the low tone, the level of the high tone, and a constant. */
const CLASSES = [
  [0, 0, 0.02], // nobody
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, -1], // a third speaker
  [1, 1, -0.08], // both
  [0, 0, -1],
  [0, 0, -1],
] as const

export const segmentationModel = (): OnnxModel => ({
  input: ['N', 1, 'T'],
  output: ['N', 'frames', 7],
  weights: {
    filters: { shape: [2, 1, FILTER], values: [TONE_HZ.low, TONE_HZ.high].flatMap(toneFilter) },
    classes: { shape: [7, 2, 1], values: CLASSES.flatMap((scores) => scores.slice(0, 2)) },
    constants: { shape: [7], values: CLASSES.map(([, , constant]) => constant) },
  },
  nodes: [
    ['Conv', ['x', 'filters'], 'tones', { pads: [32, 31] }],
    ['Abs', ['tones'], 'sizes'],
    ['AveragePool', ['sizes'], 'levels', { kernel_shape: [991], strides: [270] }],
    ['Conv', ['levels', 'classes', 'constants'], 'scores'],
    ['Transpose', ['scores'], 'y', { perm: [0, 2, 1] }],
  ],
  // The speech library exits the whole process when a model lacks one of these.
  metadata: {
    num_speakers: 3,
    powerset_max_classes: 2,
    num_classes: 7,
    sample_rate: 16_000,
    window_size: 160_000,
    receptive_field_size: 991,
    receptive_field_shift: 270,
  },
})

/** Identifies a voice by the shape of its mean spectrum. */
export const embeddingModel = (): OnnxModel => ({
  input: ['N', 'T', 80],
  output: ['N', 192],
  weights: {
    identity: {
      shape: [80, 192],
      values: Array.from({ length: 80 * 192 }, (_, at) => Number(at % 193 === 0)),
    },
  },
  nodes: [
    ['ReduceMean', ['x'], 'spectrum', { axes: [1], keepdims: 0 }],
    ['ReduceMean', ['spectrum'], 'level', { axes: [1], keepdims: 1 }],
    ['Sub', ['spectrum', 'level'], 'shape'],
    ['MatMul', ['shape', 'identity'], 'y'],
  ],
  metadata: {
    framework: '3d-speaker',
    language: 'tones',
    url: 'none',
    comment: 'stand-in',
    sample_rate: 16_000,
    output_dim: 192,
    normalize_samples: 1,
    feature_normalize_type: '',
  },
})
