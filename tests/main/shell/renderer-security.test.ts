/*
 * Checks two gates of the app's window: which addresses pass as the app's own document, and which
 * inline scripts the content security policy allows. Tables pair each address with its verdict,
 * once for the packaged app and once for development, which the second argument of isAppDocument
 * selects.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { contentSecurityPolicy } from '#main/shell/content-security-policy.ts'
import { isAppDocument } from '#main/shell/renderer-security.ts'

test("only the studio's own page counts as its document", () => {
  const packaged = {
    'app://./': true,
    'app://./index.html?a=1#/render/social': true,
    'app://./assets/page.html': false,
    'app://other/index.html': false,
    'app://user@./index.html': false,
    'http://localhost:3220/': false,
    'about:blank': false,
    '': false,
  }
  for (const [url, expected] of Object.entries(packaged))
    assert.equal(isAppDocument(url, false), expected, url)

  const development = {
    'http://localhost:3220/any/path?x#y': true,
    'http://127.0.0.1:3220/': false,
    'http://localhost:3221/': false,
    'https://localhost:3220/': false,
    'http://me:pw@localhost:3220/': false,
  }
  for (const [url, expected] of Object.entries(development)) {
    assert.equal(isAppDocument(url, true), expected, url)
  }
})

test('a page may run its own inline scripts and no others', () => {
  // The policy reads this origin from the environment, and the check of img-src below expects it
  // without the slash at the end.
  process.env['VELLUMTIDE_ADMIN_API_ORIGIN'] = 'http://127.0.0.1:4000/'
  // Upper case, a quoted ">" in an attribute and a space in the closing tag must not hide a
  // script. Two script elements give two hashes.
  const html = '<SCRIPT data-x=">">alert(1)</script ><script type="module" src="a.js"></script>'
  const directives = new Map(
    contentSecurityPolicy(html)
      .split('; ')
      .map((directive) => [directive.slice(0, directive.indexOf(' ')), directive]),
  )
  assert.equal(
    directives.get('script-src'),
    "script-src 'self' 'sha256-bhHHL3z2vDgxUt0W3dWQOrprscmda2Y5pLsLg4GF+pI=' 'sha256-47DEQpj8HBSa+/TImW+5JCeuQeRkm5NMpJWZG3hSuFU='",
  )
  assert.match(directives.get('img-src') ?? '', / http:\/\/127\.0\.0\.1:4000$/)
  assert.equal(directives.get('frame-src'), "frame-src 'none'")
  assert.doesNotMatch(contentSecurityPolicy(''), /unsafe-eval|sha256/)
})
