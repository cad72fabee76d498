// Translates a director's terms into words for the models.
import { str } from '../params'

export const ROLE_WORD = { character: 'Character', location: 'Location', style: 'Look' }

/**
 * `wordsOf` accepts own keys only, so a term such as 'constructor' gets undefined instead of an
 * inherited member.
 */
export const SHOT_SIZES = {
  extreme_wide: 'extreme wide shot',
  wide: 'wide shot',
  full: 'full shot (head to toe)',
  medium: 'medium shot (waist up)',
  medium_close: 'medium close-up (chest up)',
  close_up: 'close-up on the face',
  extreme_close_up: 'extreme close-up',
  over_shoulder: 'over-the-shoulder shot',
  pov: 'point-of-view shot',
  insert: 'insert shot of a detail',
}

export const ANGLES = {
  eye_level: 'eye-level angle',
  low: 'low angle looking up',
  high: 'high angle looking down',
  overhead: "overhead bird's-eye view",
  dutch: 'tilted dutch angle',
}

/**
 * The phrases come in two shapes: clauses with the camera as their subject, and bare noun phrases
 * for static, handheld and the zooms. Text that joins them to a prompt has to read well with both.
 */
export const MOVES = {
  static: 'locked-off static camera',
  dolly_in: 'the camera slowly dollies in toward the subject',
  dolly_out: 'the camera slowly dollies back, revealing the space',
  pan_left: 'the camera pans left',
  pan_right: 'the camera pans right',
  tilt_up: 'the camera tilts up',
  tilt_down: 'the camera tilts down',
  orbit_left: 'the camera orbits around the subject to the left',
  orbit_right: 'the camera orbits around the subject to the right',
  tracking: 'the camera tracks alongside the subject',
  handheld: 'handheld camera with slight natural shake',
  crane_up: 'the camera cranes up',
  crane_down: 'the camera cranes down',
  zoom_in: 'slow zoom in',
  zoom_out: 'slow zoom out',
}

export const LIGHTS = {
  day: 'bright natural daylight',
  golden_hour: 'warm golden-hour sunlight, long soft shadows',
  blue_hour: 'cool blue-hour twilight',
  night: 'night, practical lights in the scene',
  overcast: 'soft overcast light',
  neon: 'saturated neon light',
  candle: 'warm flickering candlelight',
  studio_soft: 'soft even studio lighting',
  high_key: 'bright high-key lighting',
  low_key: 'moody low-key lighting with deep shadows',
  backlit: 'backlit silhouette with a rim of light',
}

/** The prompt words for a term; undefined for anything that the vocabulary lacks. */
export const wordsOf = (vocabulary: Record<string, string>, term: unknown): string | undefined =>
  Object.hasOwn(vocabulary, str(term)) ? vocabulary[str(term)] : undefined

/**
 * Puts the number and its class side by side, so 35 gives "35mm lens (natural perspective)".
 */
export const lensWords = (mm: number): string => `${mm}mm lens (${lensClass(mm)})`

/**
 * The limits are tested in ascending order, so each line only has to name its upper end;
 * reordering them would change the result. The first two limits are exclusive and the last two
 * inclusive: 24 is already wide angle, 35 is natural, 60 is still natural, 105 is still a portrait
 * lens and 106 a long one. There is no range check: zero counts as ultra-wide, and NaN fails every
 * comparison and ends as long telephoto.
 */
const lensClass = (mm: number): string => {
  if (mm < 24) return 'ultra-wide, exaggerated perspective'
  if (mm < 35) return 'wide angle'
  if (mm <= 60) return 'natural perspective'
  return mm <= 105 ? 'portrait telephoto, shallow depth of field' : 'long telephoto, compressed background'
}
