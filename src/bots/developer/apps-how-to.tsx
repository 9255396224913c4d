/** All that somebody needs to let people sign in to their website. */

interface AppsHowToProps {
  /**
   * Where people's browsers go to say yes or no. The path is joined straight onto it, so a slash
   * at its end would show up twice.
   */
  webOrigin: string;
  /**
   * Where the app's own server sends its requests for tokens and for the person's details; joined
   * in the same way.
   */
  apiOrigin: string;
}

/**
 * Plain text without state or requests, in which only the two origins are filled in. The times (a
 * minute for the code, an hour for the access token, 60 days for the refresh token) are written by
 * hand, so a change on the server has to be repeated here. With S256 the challenge is a hash of
 * the code_verifier that is sent later, which lets an app without a server do without a secret.
 * The JSON sample is a string, since bare braces would be read as JSX.
 */
export function AppsHowTo({ webOrigin, apiOrigin }: AppsHowToProps) {
  return (
    <details>
      <summary>How “Log in with Vantro” works</summary>
      <ol className="developer-steps">
        <li>
          Send people to <code>{webOrigin}/oauth/authorize</code> with <code>response_type=code</code>, your{" "}
          <code>client_id</code>, one of your addresses as <code>redirect_uri</code>, <code>scope</code> (
          <code>identify</code>, and <code>email</code> when you need it) and <code>state</code>. Apps without
          a server add a PKCE <code>code_challenge</code> with <code>code_challenge_method=S256</code>.
        </li>
        <li>
          They see your app's name and what it gets, and choose Allow or Cancel. Vantro sends them back with a{" "}
          <code>code</code> or an <code>error</code>.
        </li>
        <li>
          Within a minute your server exchanges the code at <code>POST {apiOrigin}/v2/oauth/token</code>, as a
          form with <code>grant_type=authorization_code</code>, <code>code</code>, <code>redirect_uri</code>,{" "}
          <code>client_id</code> and <code>client_secret</code> (apps without a server:{" "}
          <code>code_verifier</code>). With the <code>access_token</code> it reads who the person is at{" "}
          <code>GET {apiOrigin}/v2/oauth/userinfo</code>.
          <pre>{`{"sub": "usr_…", "preferred_username": "mira", "name": "Mira", "picture": "https://…"}`}</pre>
        </li>
        <li>
          An <code>access_token</code> works for an hour. With it came a <code>refresh_token</code>, which
          gets the next two at the same address with <code>grant_type=refresh_token</code>. Each works once,
          within 60 days: used again, it ends the sign-in.
        </li>
        <li>
          People can remove your app's access at any time in Privacy & security › Authorised apps. Its tokens
          stop working then.
        </li>
      </ol>
    </details>
  );
}
