import { expect, onTestFinished, test } from 'vitest'
import './ui.css'
import { typeRoles, type TypeRoleName } from './type-roles.ts'

const FACES = { display: 'Instrument Serif', sans: 'Inter Variable' }

/** How a text of that role looks inside an element of that class. */
function look(role: string, inside = '') {
  const box = document.createElement('div')
  box.className = inside
  const text = document.createElement('p')
  text.className = `type-${role}`
  box.append(text)
  document.body.append(box)
  onTestFinished(() => box.remove())
  return getComputedStyle(text)
}

const setTextSize = (size: string) => {
  document.documentElement.setAttribute('data-text-size', size)
  onTestFinished(() => document.documentElement.removeAttribute('data-text-size'))
}

test.each(['default', 'large'] as const)('The style sheet and the table of type roles agree at %s size', textSize => {
  setTextSize(textSize)
  for (const [name, role] of Object.entries(typeRoles)) {
    const { weight, sizePx, lineHeight, family, trackingEm } = role[textSize]
    const style = look(name)
    expect({
      name,
      weight: Number(style.fontWeight),
      size: Number.parseFloat(style.fontSize),
      face: style.fontFamily.includes(FACES[family]),
      lineHeight: Number.parseFloat(style.lineHeight).toFixed(2),
      tracking: (Number.parseFloat(style.letterSpacing) || 0).toFixed(2),
      numerals: style.fontVariantNumeric,
    }).toEqual({
      name,
      weight,
      size: sizePx,
      face: true,
      lineHeight: (sizePx * lineHeight).toFixed(2),
      tracking: (sizePx * trackingEm || 0).toFixed(2),
      numerals: role.numerals,
    })
  }
})

test.each<[TypeRoleName, 'default' | 'large', string]>([
  ['title-3', 'default', '500 14px / 20px'],
  ['title-3', 'large', '500 14px / 20px'],
  ['body', 'default', '400 14px / 21px'],
  ['body', 'large', '400 16px / 24px'],
  ['caption', 'large', '400 14px / 20px'],
  ['title-1', 'large', '700 32px / 36.8px'],
])('In the dashboard, %s at %s size is %s', (role, textSize, expected) => {
  setTextSize(textSize)
  const { fontWeight, fontSize, lineHeight } = look(role, 'zenqo-dashboard')
  expect(`${fontWeight} ${fontSize} / ${lineHeight}`).toBe(expected)
})
