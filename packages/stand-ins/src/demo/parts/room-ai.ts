/*
 * Scripts the agent's part in team rooms: it lists the rooms, posts a tasting date to the first
 * one and confirms it. A second script, chosen by the prompt of a call to the AI, writes a file
 * and attaches it to the answer.
 */
import type { DemoPart, Step } from '../demo-part'

const TOOL = 'mcp__pelmoria-rooms__room_'
const FILE = 'spring-menu.md'

/**
 * Reads the room list from the first tool result. Without a room it returns a sentence instead of
 * a tool call, so nothing is posted.
 */
const postToFirstRoom: Step = ({ results: [list = '[]'] }) => {
  const [room] = JSON.parse(list) as { name: string }[]
  const input = { room: room?.name, body: '내일 아침 아홉 시에 봄 신메뉴를 시식해요.' }
  return room ? { tool: `${TOOL}post`, input } : '올릴 팀 방이 없어요.'
}

/** The agent in team rooms. It posts for the person, and answers "@AI" with a file. */
export const roomAi: DemoPart = {
  scenes: [
    {
      sentence: '시식 일정을 팀 방에 올려 줘',
      shows: 'a post to a team room in your name',
      steps: [{ tool: `${TOOL}list`, input: {} }, postToFirstRoom, '시식 일정을 팀 방에 올렸어요.'],
      prompts: {
        '님이 AI를 불렀어요': [
          { tool: 'Bash', input: { command: `echo '딸기 크루아상 4,500원' > ${FILE}` } },
          { tool: 'mcp__pelmoria-room-answer__room_attach', input: { files: [FILE] } },
          `봄 신메뉴로 **딸기 크루아상**을 제안해요. 가격은 ${FILE}에 적어 붙였어요.`,
        ],
      },
      expected: '시식 일정을 팀 방에 올렸어요.',
    },
  ],
  hints: ['In a team room, write "@AI" and any question: two cards, then an answer with a file.'],
}
