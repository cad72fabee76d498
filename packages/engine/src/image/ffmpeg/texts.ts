import { cut } from '../../core'

export const FFMPEG_COPY = {
  missing: 'ffmpeg가 없어요 · 앱 › VideoPelmoria에서 설치하거나, ffmpeg를 설치해 PATH에 넣어 주세요',
  failed: (what: string, tail = '') => `ffmpeg ${what}에 실패했어요${tail && ` · ${tail}`}`,
  checksum: '받은 파일의 체크섬이 맞지 않아서 설치하지 않았어요',
  notInZip: '받은 파일 안에서 ffmpeg를 찾지 못했어요',
  unsupported:
    '이 PC(운영체제·CPU)에 맞는 ffmpeg 설치 파일이 없어요 · ffmpeg를 직접 설치해 PATH에 넣어 주세요',
  busy: 'ffmpeg를 설치하는 중이에요',
  probe: '설치한 ffmpeg가 실행되지 않았어요',
  noUv: 'uv가 없어서 설치할 수 없어요 · 설정 › 하네스·도구에서 uv를 먼저 설치해 주세요',
  notFetched: (reason: string) => `ffmpeg를 받지 못했어요${reason && ` · ${cut(reason, 200)}`}`,
  download: (status: number) => `ffmpeg를 받지 못했어요 (HTTP ${status})`,
}
