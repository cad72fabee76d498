const GUIDE_TEXT = {
  start: {
    title: '무엇을 만들고 싶어요?',
    lead: '하나 고르면 AI에게 시킬 말이 입력창에 들어가요. 고쳐서 보내면 돼요.',
    close: '닫기',
    cards: {
      plan: {
        title: '창업 기획서',
        body: '아이디어 한 줄로 고객·시장·수익까지 한 장짜리 기획서를 만들어요',
        prompt:
          '내 아이디어로 한 장짜리 창업 기획서를 문서로 써 줘. 고객, 시장, 수익 구조를 넣어 줘. 아이디어: ',
      },
      deck: {
        title: '발표자료',
        body: '공부한 내용이나 발표 주제로 몇 장짜리 발표자료를 만들어요',
        prompt: '이 주제로 발표자료 5장을 만들어 줘. 주제: ',
      },
      webpage: {
        title: '사이드 프로젝트 웹페이지',
        body: '내 프로젝트를 소개하는 한 장짜리 웹페이지 시안을 그려요',
        prompt: '내 사이드 프로젝트를 소개하는 웹페이지 시안을 캔버스에 그려 줘. 프로젝트: ',
      },
      study: {
        title: '스터디 방 만들기',
        body: '같이 하는 사람들과 방을 열고 @AI에게 자료 준비를 맡겨요',
        prompt: '8주짜리 주말 스터디 진도표를 시트로 만들어 줘. 주마다 읽을 범위와 발표자 칸을 넣어 줘.',
      },
    },
  },
  tour: {
    next: '다음',
    done: '시작하기',
    skip: '건너뛰기',
    count: '{n}/{m}',
    steps: {
      'start-cards': {
        title: '무엇을 만들고 싶어요?',
        body: '하나 고르면 그 일을 시키는 말이 입력창에 들어가요. 고쳐서 보내도 돼요.',
      },
      composer: {
        title: '말로 시키면 돼요',
        body: '하고 싶은 일을 평소 말투로 쓰세요. AI가 내 PC에서 일하고, 내 자료는 내 PC에 남아요.',
      },
      'rail-tools': {
        title: '결과물은 대화 옆에 열려요',
        body: '문서·발표자료·시트·화이트보드·이미지가 대화 옆에 바로 열려요. 보면서 "여기 고쳐 줘"라고 말하면 돼요.',
      },
      'approval-card': {
        title: '위험한 일은 먼저 물어봐요',
        body: '파일을 지우거나 밖으로 보내는 일은 이 카드로 먼저 물어요. 내가 허락해야 진행해요.',
      },
      'team-chat': {
        title: '팀 방에서 @AI를 불러요',
        body: '동료와 같은 방에서 이야기하다가 @AI라고 부르면 AI가 같이 일해요.',
      },
      settings: {
        title: '폰에서 이어서 해요',
        body: '설정에서 이 PC를 계정에 연결하면 폰·태블릿 웹에서 같은 대화를 이어 가요.',
      },
    },
  },
  feature: {
    gotIt: '알겠어요',
    tryIt: '해 보기',
    items: {
      doc: {
        title: '문서',
        body: '기획서·보고서·회의록을 AI가 쓰고, 여기서 바로 읽고 고쳐요.',
        try: '우리 서비스 소개를 한 장짜리 문서로 정리해 줘',
      },
      sheet: {
        title: '시트',
        body: '예산표·할 일 표를 만들고 합계도 내요. 엑셀로 내려받을 수 있어요.',
        try: '이번 달 예산표를 시트로 만들어 줘',
      },
      canvas: {
        title: '캔버스',
        body: '화면 시안·도식·포스터를 AI가 그려 대화 옆에 띄워요. 화이트보드로 아이디어도 모아요. 보면서 "여기 바꿔 줘"라고 말하면 돼요.',
        try: '내 프로젝트 소개 페이지 시안을 캔버스에 그려 줘',
      },
      whiteboard: {
        title: '화이트보드',
        body: '포스트잇으로 아이디어를 모으고 묶어요. 묶은 것을 할 일로 나눠 달라고 해 보세요.',
        try: '다음 모임 아이디어를 화이트보드에 모아 줘',
      },
      slides: {
        title: '발표자료',
        body: '말로 시키면 발표자료가 만들어지고, 여기서 고치고 발표하고 PDF·PPT로 내보내요.',
        try: '내 프로젝트 소개 발표자료 5장 만들어 줘',
      },
      image: {
        title: '이미지·영상',
        body: '광고 이미지·썸네일을 만들고 고쳐요. 돈이 드는 생성은 먼저 물어봐요.',
        try: '가게 오픈 홍보 이미지 3안 만들어 줘',
      },
      rooms: {
        title: '팀 방',
        body: '사람끼리 이야기하다 @AI를 부르면 AI가 방 안에서 같이 일해요. 위험한 일은 승인 카드로 먼저 물어요.',
        try: '@AI 이번 주 발표자료 초안 만들어 줘',
      },
    },
  },
  settings: {
    title: '처음 안내',
    lead: '처음 쓰는 기능에서 짧은 안내를 보여 줘요.',
    on: '안내 보기',
    reset: '처음부터 다시 보기',
    resetDone: '다음 화면부터 다시 보여 줘요',
    local: '어디까지 봤는지는 이 기기에만 남아요.',
  },
}

export type TourStepId = keyof typeof GUIDE_TEXT.tour.steps
export type GuideFeature = keyof typeof GUIDE_TEXT.feature.items
export type StartCard = keyof typeof GUIDE_TEXT.start.cards

export const guideText = () => GUIDE_TEXT

/** Puts values in the places of their names; a name without a value stays. */
export const fillGuide = (text: string, values: Record<string, string | number>): string =>
  text.replace(/\{(\w+)\}/g, (place, name) => (Object.hasOwn(values, name) ? String(values[name]) : place))
