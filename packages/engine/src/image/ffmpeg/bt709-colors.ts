import type { MediaProbe } from './probe'

type Hdr = NonNullable<MediaProbe['hdr']>

/**
 * Formulas that convert a signal value V to linear light. The result 1 means 1000 nits; the reference white of HDR
 * video has 203.
 */
const TO_LINEAR_LIGHT: Record<Hdr, string> = {
  hlg: 'pow(if(lte(V\\,0.5)\\,V*V/3\\,(exp((V-0.55991073)/0.17883277)+0.28466892)/12)\\,1.2)',
  pq: 'min(1\\,10*pow(max(0\\,pow(V\\,0.0126833)-0.8359375)/(18.8515625-18.6875*pow(V\\,0.0126833))\\,6.277395))',
}

/** Tone mapping and gamma: above 60% of the reference white, the result only approaches 1. */
const SDR = 'pow(if(lt(V\\,0.1218)\\,V*4.926\\,1-0.4*exp((0.6-V*4.926)/0.4))\\,1/2.4)'

const BT2020_TO_BT709 = [
  'rr=1.6605:rg=-0.5876:rb=-0.0728',
  'gr=-0.1246:gg=1.1329:gb=-0.0083',
  'br=-0.0182:bg=-0.1006:bb=1.1187',
].join(':')

/** Applies a formula of V, the channel's value from 0 to 1, to red, green and blue. */
const onEachChannel = (curve: string): string => {
  const value = `'${curve.replaceAll('V', '(val/maxval)')}*maxval'`
  return `lutrgb=r=${value}:g=${value}:b=${value}`
}

/** Converts the HDR video of phones to SDR. Otherwise such clips would look dark and pale. */
export const fromHdr = (hdr: Hdr): string[] => [
  'format=gbrp16le',
  onEachChannel(TO_LINEAR_LIGHT[hdr]),
  `colorchannelmixer=${BT2020_TO_BT709}`,
  onEachChannel(SDR),
]

/**
 * Whether a video may have the colours of SD television. Small videos usually do, and many phones mark large ones as
 * SD, too.
 */
export const hasSdColors = ({ bt601, width, height }: Omit<MediaProbe, 'audio'>): boolean =>
  bt601 === true || (width !== null && width < 1280 && height !== null && height < 720)

/** Converts a video to the colours of HD. */
export const toBt709 = (video: MediaProbe): string[] => [
  ...(video.hdr ? fromHdr(video.hdr) : []),
  ...(video.hdr || hasSdColors(video) ? ['scale=out_color_matrix=bt709:out_range=tv'] : []),
  'setparams=colorspace=bt709:color_primaries=bt709:color_trc=bt709',
]
