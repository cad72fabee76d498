import type { SeatState } from '@pelmoria/contract'
import { type Sprite, squareRows } from './sprite'

const CUSHION: Record<SeatState, [cushion: string, shade: string]> = {
  working: ['#5b8def', '#3f6fd1'],
  approval: ['#f2b544', '#d4952a'],
  idle: ['#9c5a74', '#7d4459'],
  error: ['#e0605a', '#bf4540'],
}

export const chairSprite = (state: SeatState): Sprite => ({
  rows: [
    '..FFFFFFFFFF..',
    '.FccccccccccF.',
    '.FCCCCCCCCCCF.',
    '.FFFFFFFFFFFF.',
    '..FccccccccF..',
    '..FCCCCCCCCF..',
    '..FCCCCCCCCF..',
    '..FddddddddF..',
    '..FFFFFFFFFF..',
    '...L......L...',
    '...L......L...',
  ],
  palette: { F: '#4a3340', C: CUSHION[state][0], c: '#ffffff55', d: CUSHION[state][1], L: '#3a2a33' },
})

type DiscColours = Record<'rim' | 'top' | 'light' | 'shade', string>

const discSprite = (diameter: number, { rim, top, light, shade }: DiscColours): Sprite => {
  const r = diameter / 2
  const rows = squareRows(diameter, (x, y) => {
    const [dx, dy] = [x + 0.5 - r, y + 0.5 - r]
    const distance = Math.hypot(dx, dy)
    if (distance > r) return '.'
    if (distance > r - 1.2) return 'R'
    if (dy > 0.45 * r && distance > r - 3) return 'S'
    return dx < -0.2 * r && dy < -0.2 * r && distance > 0.55 * r && distance < 0.75 * r ? 'L' : 'T'
  })
  return { rows, palette: { R: rim, T: top, L: light, S: shade } }
}

const WOOD: DiscColours = { rim: '#7a4b2e', top: '#c98d55', light: '#e2b07c', shade: '#b07644' }
const STONE: DiscColours = { rim: '#5d6b7a', top: '#e8e2d6', light: '#f7f3ea', shade: '#d4ccbc' }

export const tableSprite = (size: number, lounge: boolean): Sprite =>
  discSprite(Math.max(8, Math.round(size / 2)), lounge ? STONE : WOOD)

export const LAPTOP: Sprite = {
  rows: ['.GGGGGGG.', '.GsssssG.', '.GsssssG.', '.GGGGGGG.', 'KKKKKKKKK', 'KkkkkkkkK'],
  palette: { G: '#3a3f4b', s: '#8fd3ff', K: '#c9ccd3', k: '#aab0bb' },
}

export const WINDOW: Sprite = {
  rows: [
    'FFFFFFFFFFFFFFFF',
    'FggLLggFFggLLggF',
    'FgLLgggFFgLLgggF',
    'FLLggggFFLLggggF',
    'FLgggLgFFLgggLgF',
    'FgggLggFFgggLggF',
    'FFFFFFFFFFFFFFFF',
    'FggggggFFggggggF',
    'FggggggFFggggggF',
    'FggggggFFggggggF',
    'FFFFFFFFFFFFFFFF',
    'bbbbbbbbbbbbbbbb',
  ],
  palette: { F: '#f4f1ea', g: '#a9d3e8', L: '#dff1fa', b: '#cfc6b4' },
}

export const SHELF: Sprite = {
  rows: [
    'WWWWWWWWWWWWWW',
    'WrrDDggDDDDbbW',
    'WrrbbggyyDDbbW',
    'WrrbbggyyDDbbW',
    'WWWWWWWWWWWWWW',
    'WDDyyDDrrbbDDW',
    'WggyyDDrrbbyyW',
    'WggyyDDrrbbyyW',
    'WWWWWWWWWWWWWW',
    'WbbDDyyDDggDDW',
    'WbbrryybbggDDW',
    'WbbrryybbggDDW',
    'WWWWWWWWWWWWWW',
    'DDDDDDDDDDDDDD',
  ],
  palette: { W: '#8b5a3c', D: '#6b4430', r: '#d0574e', b: '#4f7fd0', g: '#4caf7d', y: '#e5b744' },
}

export const COOLER: Sprite = {
  rows: [
    '..wwww..',
    '.wwwwww.',
    '.bBbbbb.',
    '.bBbbbb.',
    '.bbbbbb.',
    '..bbbb..',
    'GWWWWWWG',
    'GssssssG',
    'GsrssbsG',
    'GssssssG',
    'GWGGGGWG',
    'GWWWWWWG',
    'GWWWWWWG',
    '.GG..GG.',
  ],
  palette: {
    w: '#cfe8f6',
    b: '#7cc4f2',
    B: '#bde4fb',
    W: '#e9edf2',
    s: '#f7f9fb',
    r: '#e05a5a',
    G: '#9aa3ad',
  },
}

export const CLOCK: Sprite = {
  rows: ['..FFFF..', '.FwwwwF.', 'FwwHwwwF', 'FwwHwwwF', 'FwwHHHwF', 'FwwwwwwF', '.FwwwwF.', '..FFFF..'],
  palette: { F: '#3a3f4b', w: '#ffffff', H: '#3a3f4b' },
}

export const PLANT: Sprite = {
  rows: [
    '....gggg....',
    '..gggggGgg..',
    '.ggGgggggGg.',
    '.gggggGgggg.',
    'gGgggggggGgG',
    '.GggGggGggG.',
    '.GGgggGggGG.',
    '...GGGGGG...',
    '..pppppppp..',
    '...PppppP...',
    '...PppppP...',
    '....PPPP....',
  ],
  palette: { g: '#5fae5a', G: '#3f8a45', P: '#b8643c', p: '#d07a4c' },
}

export const SOFA: Sprite = {
  rows: [
    '..RRRRRRRRRRRRRRRRRRRR..',
    '.RrrrrrrrrrRRrrrrrrrrrR.',
    '.RrrrrrrrrrRRrrrrrrrrrR.',
    'RRRrrrrrrrrRRrrrrrrrrRRR',
    'RrRccccccccRRccccccccRrR',
    'RrRccccccccRRccccccccRrR',
    'RRRRRRRRRRRRRRRRRRRRRRRR',
    '.DD..................DD.',
  ],
  palette: { R: '#8e4a64', r: '#a85a77', c: '#b8698a', D: '#4a3340' },
}

/** A tile whose two diagonals form a lattice of diamonds when it is repeated. */
const tile = (base: string, line: string, point: string): Sprite => ({
  rows: squareRows(16, (x, y) => {
    if ((x + y) % 16 === 0 || x === y) return 'L'
    return x % 8 === 0 && y % 8 === 0 ? 'P' : 'B'
  }),
  palette: { B: base, L: line, P: point },
})

export const FLOOR_OFFICE = tile('#9cc3c8', '#8ab4ba', '#b7d7db')
export const FLOOR_OFF = tile('#c9cdd1', '#bbc0c5', '#d7dade')
export const FLOOR_LOUNGE: Sprite = {
  rows: squareRows(16, (x, y) => (y % 4 === 3 || x === (y % 8 < 4 ? 7 : 4) ? 'L' : 'B')),
  palette: { B: '#d8b583', L: '#c39d68' },
}

export const ROOM_BORDER = '#5b4a3f'
export const WALL = { background: '#f1e7d2', borderColor: '#cdbd9c' }
