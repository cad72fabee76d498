/*
 * Names the font files that a platform is expected to hold, as paths, without looking whether they
 * exist. systemFonts picks the table of the platform and orders it by family; emojiFontFile gives
 * the one colour font. Both take platform and environment as parameters that default to the
 * running process, so a caller can ask about another system.
 */
import path from 'node:path'

export type FontFamily = 'sans' | 'serif'

export interface SystemFont {
  path: string
  /** The file holds the bold weight. */
  bold: boolean
}

const font = (file: string): SystemFont => ({ path: file, bold: false })
const boldFont = (file: string): SystemFont => ({ path: file, bold: true })

const MAC = {
  serif: [font('/System/Library/Fonts/Supplemental/AppleMyungjo.ttf')],
  sans: [
    boldFont('/System/Library/Fonts/AppleSDGothicNeo.ttc'),
    font('/System/Library/Fonts/Supplemental/AppleGothic.ttf'),
    font('/System/Library/Fonts/Supplemental/Arial Unicode.ttf'),
    font('/Library/Fonts/Arial Unicode.ttf'),
  ],
}

const LINUX = {
  serif: [
    font('/usr/share/fonts/truetype/nanum/NanumMyeongjo.ttf'),
    font('/usr/share/fonts/opentype/noto/NotoSerifCJK-Regular.ttc'),
  ],
  sans: [
    font('/usr/share/fonts/truetype/nanum/NanumGothic.ttf'),
    boldFont('/usr/share/fonts/truetype/nanum/NanumGothicBold.ttf'),
    font('/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc'),
    boldFont('/usr/share/fonts/opentype/noto/NotoSansCJK-Bold.ttc'),
    font('/usr/share/fonts/noto-cjk/NotoSansCJK-Regular.ttc'),
    font('/usr/share/fonts/google-noto-cjk/NotoSansCJK-Regular.ttc'),
  ],
}

/**
 * An empty variable counts as unset, because of `||`. The separator is that of the running system,
 * so asking for win32 elsewhere mixes slashes.
 */
const windowsFont = (environment: NodeJS.ProcessEnv, name: string) =>
  path.join(environment.WINDIR || environment.SystemRoot || 'C:\\Windows', 'Fonts', name)

/**
 * A function, unlike the two tables above, because the folder depends on the environment.
 */
const windowsFonts = (environment: NodeJS.ProcessEnv) => {
  const inFolder = (name: string) => windowsFont(environment, name)
  return {
    serif: [font(inFolder('batang.ttc'))],
    sans: [font(inFolder('malgun.ttf')), boldFont(inFolder('malgunbd.ttf')), font(inFolder('gulim.ttc'))],
  }
}

/** The system's colour font. Undefined on Linux, whose format the font parser cannot read. */
export const emojiFontFile = (
  platform: NodeJS.Platform = process.platform,
  environment: NodeJS.ProcessEnv = process.env,
): string | undefined => {
  if (platform === 'darwin') return '/System/Library/Fonts/Apple Color Emoji.ttc'
  return platform === 'win32' ? windowsFont(environment, 'seguiemj.ttf') : undefined
}

/** Paths of fonts with Korean letters on each system, best first. */
export const systemFonts = (
  family: FontFamily,
  platform: NodeJS.Platform = process.platform,
  environment: NodeJS.ProcessEnv = process.env,
): SystemFont[] => {
  // Any platform other than win32 and darwin gets the Linux table.
  const { serif, sans } =
    platform === 'win32' ? windowsFonts(environment) : platform === 'darwin' ? MAC : LINUX
  // Serif falls back to sans, which gives 2 + 6 = 8 candidates on Linux. For sans, MAC and LINUX
  // hand out their own array, so a caller must not change it.
  return family === 'serif' ? [...serif, ...sans] : sans
}
