/*
 * Serves the few pages a person clicks through: feed, sign-in, auth wall and security check. The
 * mood decides where the feed leads, and submitting a form can set it back to normal before
 * redirecting to the feed. The feed then checks session and mood afresh, so one condition can lead
 * on to the next.
 */
import type { Routes } from '../../http/routes.ts'
import type { SingleRecord } from '../../records/records.ts'
import { hasSession, sessionCookies } from './session.ts'
import { html, type Mood, redirect } from './site.ts'

export const CHECKPOINT_PATH = '/checkpoint/challenge'

const STYLE = `
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
  body { display: grid; place-items: center; min-height: 100vh; margin: 0 }
  main { width: 22rem; padding: 2rem; border: 1px solid #8884; border-radius: 12px }
  h1 { margin: 0; font-size: 1.5rem }
  small { color: GrayText }
  button { width: 100%; padding: 0.75rem; border: 0; border-radius: 99px; background: #0a66c2; color: white; font: inherit }`

const page = (title: string, content: string) =>
  html(`<html lang="en"><title>${title} | LinkedIn</title><style>${STYLE}</style>
    <main><small>Stand-in site</small><h1>${title}</h1>${content}</main></html>`)

const form = (id: string, action: string, button: string) =>
  `<form id="${id}" method="post" action="${action}"><button>${button}</button></form>`

/** The pages that the user sees in the LinkedIn window. */
export function pageRoutes(mood: SingleRecord<Mood>, userName: string): Routes {
  // Both sign-in addresses show the same form and post to `/login`; the form's id tells them
  // apart.
  const signInPage = (id: string) => () =>
    page('Sign In', `<p>Continue as ${userName}. No password is needed here.</p>${form(id, '/login', 'Sign in')}`)
  // These are functions because the mood can change between requests, while the routes are built
  // once.
  const isLoggedOut = () => mood.get() === 'expired' || mood.get() === 'sign-in-wall'
  const isChallenged = () => mood.get() === 'checkpoint' || mood.get() === 'challenge'

  return {
    'GET /': () => redirect('/feed/'),
    'GET /favicon.ico': () => new Response(null, { status: 204 }),
    'GET /feed/': ({ request }) => {
      // The session is checked first, so a visitor without one signs in before meeting a
      // challenge.
      if (!hasSession(request) || isLoggedOut()) return redirect('/login')
      return isChallenged() ? redirect(CHECKPOINT_PATH) : page('Feed', '<p>You are signed in.</p>')
    },
    'GET /login': signInPage('login-form'),
    'GET /authwall': signInPage('authwall'),
    'POST /login': () => {
      // Signing in ends just the logged-out moods. Under `checkpoint` the mood stays, and the feed
      // sends the user on to the security check.
      if (isLoggedOut()) mood.set('normal')
      return redirect('/feed/', sessionCookies())
    },
    [`GET ${CHECKPOINT_PATH}`]: () =>
      page(
        'Security Verification',
        `<p>Confirm that it is you.</p>${form('challenge-page', CHECKPOINT_PATH, 'Verify')}`,
      ),
    [`POST ${CHECKPOINT_PATH}`]: () => {
      // Under any other mood, verifying changes nothing and simply leads to the feed.
      if (isChallenged()) mood.set('normal')
      return redirect('/feed/')
    },
  }
}
