/** The texts of the edits over a picture. */
export const TOUCH = {
  title: '캔버스에서 손보기',
  canvas: '손보기 캔버스',
  runFirst: '한 번 실행하면 여기서 그림 위에 놓고 손볼 수 있어요',
  loading: '그림을 불러오는 중…',
  cannotRead: '그림을 불러오지 못했어요 · PC 앱이 옛 버전이면 업데이트해 주세요',
  hint: '끌어서 옮기고 모서리로 크기를 바꿔요 · 저장하고 실행하면 바뀐 노드부터만 다시 돌아요',
  // The port's name goes into the label unchanged, so "layer1" gives "layer1 옮기기" and the labels
  // of two ports differ.
  layer: (port: string) => `${port} 옮기기`,
  resize: (port: string) => `${port} 크기`,
  text: '글자 옮기기',
  resizeText: '글자 크기',
  tools: '마스크 도구',
  tool: { brush: '브러시', erase: '지우개', rect: '사각형', ellipse: '타원' },
  brush: '브러시 굵기',
  clear: '모두 지우기',
  notShapes:
    '이 마스크는 그림에서 자동으로 찾은 영역이에요 · 직접 그리려면 방식(source)을 shapes로 바꿔 주세요',
  // Takes the port like `layer` and `resize`, whereas the text labels need none.
  opacity: (port: string) => `${port} 불투명도`,
  color: '글자 색',
  bold: '굵게',
  source: '방식',
} as const
