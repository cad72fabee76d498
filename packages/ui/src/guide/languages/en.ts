import type { GuideText } from './ko'

export const en: GuideText = {
  start: {
    title: 'What would you like to make?',
    lead: 'Pick one, and a request for the AI goes into the message box. Change it as you like, then send it.',
    close: 'Close',
    cards: {
      plan: {
        title: 'Business plan',
        body: 'Turns a one-line idea into a one-page plan with customers, market and revenue',
        prompt:
          'Write a one-page business plan for my idea as a document. Include the customers, the market and how it makes money. The idea: ',
      },
      deck: {
        title: 'Presentation',
        body: 'Makes a few slides from what you have studied or from a topic',
        prompt: 'Make a presentation of 5 slides on this topic: ',
      },
      webpage: {
        title: 'Side project web page',
        body: 'Draws a one-page site that introduces your project',
        prompt: 'Draw a draft of a web page that introduces my side project on the canvas. The project: ',
      },
      study: {
        title: 'Study room',
        body: 'Open a room with the people you learn with, and let @AI prepare the material',
        prompt:
          'Make a sheet with the schedule of an 8-week weekend study group. Add columns for the reading and the presenter of each week.',
      },
    },
  },
  tour: {
    next: 'Next',
    done: 'Get started',
    skip: 'Skip',
    count: '{n}/{m}',
    steps: {
      'start-cards': {
        title: 'What would you like to make?',
        body: 'Pick one, and a request for it goes into the message box. You can change it before you send it.',
      },
      composer: {
        title: 'Just say it',
        body: 'Write what you want in your own words. The AI works on your PC, and your files stay there.',
      },
      'rail-tools': {
        title: 'Results open beside the chat',
        body: 'Documents, slides, sheets, whiteboards and pictures open right beside the chat. Look at them and say "change this".',
      },
      'approval-card': {
        title: 'Risky work is asked about first',
        body: 'Before it deletes a file or sends something out, the AI asks with this card. It goes on only when you allow it. In the mode "allow all" it does not ask.',
      },
      'team-chat': {
        title: 'Call @AI in a team room',
        body: 'While you talk with colleagues in a room, call @AI and it works along with you.',
      },
      settings: {
        title: 'Go on from your phone',
        body: 'Connect this PC to your account in the settings, and the same chats go on in the browser of your phone or tablet.',
      },
    },
  },
  feature: {
    gotIt: 'Got it',
    tryIt: 'Try it',
    items: {
      doc: {
        title: 'Document',
        body: 'The AI writes plans, reports and minutes. Read and edit them right here.',
        try: 'Sum up our service in a one-page document',
      },
      sheet: {
        title: 'Sheet',
        body: 'Makes budgets and task lists, and adds them up. You can download them for Excel.',
        try: 'Make a sheet with the budget for this month',
      },
      canvas: {
        title: 'Canvas',
        body: 'The AI draws screens, diagrams and posters beside the chat. Collect ideas on the whiteboard too. Look at them and say "change this".',
        try: 'Draw a draft of a page that introduces my project on the canvas',
      },
      whiteboard: {
        title: 'Whiteboard',
        body: 'Collect and group ideas on sticky notes. Then ask to have a group split into tasks.',
        try: 'Collect ideas for the next meeting on the whiteboard',
      },
      slides: {
        title: 'Presentation',
        body: 'Ask for slides, then edit and present them here, or export them as PDF or PPT.',
        try: 'Make 5 slides that introduce my project',
      },
      image: {
        title: 'Pictures and videos',
        body: 'Makes and edits advertising pictures and thumbnails. Anything that costs money is asked about first.',
        try: 'Make 3 pictures that announce the opening of my shop',
      },
      rooms: {
        title: 'Team room',
        body: 'People talk, and when you call @AI it works along in the room. Risky work is asked about with a card first.',
        try: '@AI draft the slides for this week',
      },
      network: {
        title: 'My other PCs',
        body: "Pick a PC at the top of the sidebar, beside the product's name, and this screen shows the Tamo, projects and chats of that PC.",
        try: 'Sum up what I was doing on this PC',
      },
    },
  },
  settings: {
    title: 'First steps',
    lead: 'Shows a short guide when you use something for the first time.',
    on: 'Show guides',
    reset: 'Start over',
    resetDone: 'They appear again from the next screen on',
    local: 'What you have seen is remembered on this device only.',
  },
  scenes: {
    founder: {
      title: 'Starting a business',
      feature: 'Document',
      benefit: 'A one-line idea becomes a one-page plan',
      gain: 'Customers, market and revenue are all there',
      beats: {
        pick: 'Pick "Business plan"',
        send: 'Add your idea and send it',
        result: 'The plan opens beside the chat',
        edit: 'Read it, and say what to change',
      },
    },
    self: {
      title: 'Presenting what you learned',
      feature: 'Presentation',
      benefit: 'Name a topic and get the slides',
      gain: 'Practise instead of decorating',
      beats: {
        pick: 'Pick "Presentation"',
        send: 'Add the topic and send it',
        result: 'The slides open beside the chat',
        phone: 'Go on practising on your phone',
      },
    },
    side: {
      title: 'Showing a side project',
      feature: 'Canvas',
      benefit: 'See a draft of its page at once',
      gain: 'Settle the look before you build it',
      beats: {
        pick: 'Pick "Side project web page"',
        send: 'Describe the project in a line',
        approve: 'Allow on a card what goes out',
        result: 'The draft opens beside the chat',
      },
    },
    study: {
      title: 'Learning together',
      feature: 'Team room',
      benefit: '@AI prepares the material',
      gain: 'Your time together is for learning',
      beats: {
        open: 'Open a team room',
        ask: 'Ask @AI for a schedule',
        approve: 'Look at the card and allow it',
        result: 'Everyone sees the same sheet',
      },
    },
  },
}
