import { createRandom } from './random.ts'

const SKINS = ['#f6d3bd', '#eebf9f', '#d9a07a', '#b97a50', '#8d5a3a', '#63402b']
const HAIRS = ['#1f1a17', '#3b2a20', '#6b4428', '#a8703a', '#d3a45f', '#8f8b88', '#7a2f1d']
const CLOTHES = ['#2f4858', '#8a3b4a', '#3f6b4f', '#5a4a78', '#c0803a', '#d8d4cb', '#263238', '#7b9e9a']
const WALLS = ['#e8e2d6', '#d6e3e4', '#e7d9d6', '#dcdfe9', '#dde5d6', '#ece3ca']

/** A head and shoulders, always the same for the same look and seed. */
export function drawPortrait(looks: 'woman' | 'man', seed: string): string {
  const random = createRandom(`portrait ${looks} ${seed}`)
  const [skin, hair, cloth, wall] = [SKINS, HAIRS, CLOTHES, WALLS].map(colours => random.pick(colours))
  const width = random.integer(33, 37)
  const { behind, front } = random.pick(looks === 'woman' ? LONG_HAIR : SHORT_HAIR)
  const smile = random.integer(3, 9)
  const extras = [
    looks === 'man' && random.chance(0.4) && BEARD,
    random.chance(0.3) && GLASSES,
    looks === 'woman' && random.chance(0.4) && EARRINGS,
  ]
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 160 160" width="160" height="160">
<rect width="160" height="160" fill="${wall}"/>
<g fill="${hair}">${behind}</g>
<path d="M18 160c2-30 26-42 62-42s60 12 62 42z" fill="${cloth}"/>
<path d="M66 100h28v20c0 8-6 13-14 13s-14-5-14-13z" fill="${skin}"/>
<path d="M66 108c8 7 20 7 28 0v6c-8 6-20 6-28 0z" opacity=".12"/>
<circle cx="${80 - width}" cy="78" r="6" fill="${skin}"/><circle cx="${80 + width}" cy="78" r="6" fill="${skin}"/>
<ellipse cx="80" cy="74" rx="${width}" ry="40" fill="${skin}"/>
<g fill="${hair}">${front}${extras[0] || ''}</g>
<g fill="none" stroke="#2a211d" stroke-linecap="round" stroke-width="2.4">
<path d="M59 66q7-4 13 0M88 66q7-4 13 0" stroke="${hair}"/>
<path d="M80 78v9q-3 1-5 0" opacity=".35"/>
<path d="M70 97q10 ${smile} 20 0" stroke="#9c4a44" stroke-width="3"/>${extras[1] || ''}</g>
<circle cx="66" cy="75" r="3" fill="#2a211d"/><circle cx="94" cy="75" r="3" fill="#2a211d"/>${extras[2] || ''}
</svg>`
}

const LONG_HAIR = [
  {
    behind: '<path d="M36 74c0-32 20-46 44-46s44 14 44 46c0 26 2 44 8 58H28c6-14 8-32 8-58z"/>',
    front: '<path d="M42 72c0-28 14-42 38-42s38 14 38 42c-8-6-14-14-17-23-14 12-38 12-59 23z"/>',
  },
  {
    behind: '<path d="M36 76c0-32 18-48 44-48s44 16 44 48v24c0 8-10 12-18 12H54c-8 0-18-4-18-12z"/>',
    front: '<path d="M42 74c-2-28 14-44 38-44s40 16 38 44c-3-12-8-19-13-23H55c-5 4-10 11-13 23z"/>',
  },
  {
    behind: '<circle cx="80" cy="22" r="16"/>',
    front: '<path d="M41 74c-3-30 14-46 39-46s42 16 39 46c-3-16-14-27-39-27S44 58 41 74z"/>',
  },
  {
    behind:
      '<g><circle cx="48" cy="54" r="22"/><circle cx="112" cy="54" r="22"/><circle cx="80" cy="36" r="28"/><circle cx="42" cy="80" r="16"/><circle cx="118" cy="80" r="16"/></g>',
    front: '<path d="M44 62c2-22 16-30 36-30s34 8 36 30c-10-10-22-14-36-14s-26 4-36 14z"/>',
  },
]
/** Without it the wall shows between the hair and a narrow head. */
const TEMPLES = '<path d="M42 72c0-30 14-40 38-40s38 10 38 40z"/>'
const SHORT_HAIR = [
  {
    behind: TEMPLES,
    front: '<path d="M42 72c-4-28 12-44 38-44 27 0 42 16 38 44-3-8-5-14-6-20-18 4-46 2-58-8-4 8-9 16-12 28z"/>',
  },
  {
    behind: TEMPLES,
    front: '<path d="M43 68c-2-24 14-38 37-38s39 14 37 38c-4-12-10-18-16-20-12-3-30-3-42 0-6 2-12 8-16 20z"/>',
  },
  {
    behind: TEMPLES,
    front: '<path d="M42 74c-8-30 8-52 44-48 24 2 36 20 32 48-4-6-6-14-8-22-14 0-30-2-40-8-8 8-22 12-28 30z"/>',
  },
  { behind: '', front: '<path d="M44 60c4-20 18-28 36-28s32 8 36 28c-10-8-22-12-36-12s-26 4-36 12z" opacity=".55"/>' },
]
const BEARD = '<path d="M46 84c2 24 16 33 34 33s32-9 34-33c-6 8-14 10-20 8-8-3-20-3-28 0-6 2-14 0-20-8z" opacity=".8"/>'
const GLASSES = '<path d="M56 75a10 9 0 1 0 20 0 10 9 0 1 0-20 0M84 75a10 9 0 1 0 20 0 10 9 0 1 0-20 0M76 74q4-2 8 0"/>'
const EARRINGS = '<circle cx="44" cy="88" r="2.6" fill="#e0b94f"/><circle cx="116" cy="88" r="2.6" fill="#e0b94f"/>'

const MARKS = [
  '<path d="M24 62 48 22l24 40z"/>',
  '<path d="M24 34h48v10H24zm0 18h48v10H24z"/>',
  '<path d="M48 22a26 26 0 1 0 0 52 26 26 0 0 0 0-52zm0 14a12 12 0 1 1 0 24 12 12 0 0 1 0-24z"/>',
  '<path d="M24 24h22v22H24zm26 26h22v22H50zM50 24h22v22H50z"/>',
  '<path d="M20 56c10-12 18-12 28 0s18 12 28 0v14c-10 12-18 12-28 0s-18-12-28 0zm0-24c10-12 18-12 28 0s18 12 28 0v14c-10 12-18 12-28 0s-18-12-28 0z"/>',
  '<path d="M48 20l8 20 20 8-20 8-8 20-8-20-20-8 20-8z"/>',
]

/** A company's mark on its colour. */
export function drawLogo(seed: string): string {
  const random = createRandom(`logo ${seed}`)
  const hue = random.integer(0, 359)
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96" width="96" height="96">
<rect width="96" height="96" fill="hsl(${hue} ${random.integer(35, 70)}% ${random.integer(24, 46)}%)"/>
<g fill="hsl(${(hue + 40) % 360} 60% 92%)">${random.pick(MARKS)}</g>
</svg>`
}
