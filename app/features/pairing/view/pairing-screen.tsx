/*
 * Draws the pairing page from one `PairingState`, which holds all that is typed, allowed and
 * offered. The parts receive that object, subscribe to it themselves and write through its
 * setters, which notify and so redraw them. While no session is active the page shows the form;
 * once one is, it shows the status and whatever the other application offers, and the products
 * join when both sides have proved the key. Mounting attaches the state to the device and the
 * store policy, and unmounting ends the session.
 */
import { useEffect, useState } from 'react';
import { useAppState, useHub, usePages } from '../../../app-state/hub-scope.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Divider } from '../../../toolkit/controls/divider.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { ListTile, SwitchTile } from '../../../toolkit/controls/list-tile.tsx';
import { SegmentedButton } from '../../../toolkit/controls/segmented-button.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { allowCharacters, latinDigitsInput } from '../../../toolkit/controls/text-formatter.ts';
import { dropFocus } from '../../../toolkit/drop-focus.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './pairing-screen.module.css';
import { PairingState, pairingSettings, sendableProducts } from './pairing-state.ts';

/**
 * The values go straight into `hosting`: true waits for the other application, false connects to
 * the port typed.
 */
const sides = [
  { value: true, label: 'میزبان' },
  { value: false, label: 'اتصال به میزبان' },
];
/**
 * The order matters: digits are made Latin first, or the filter would throw Persian ones away. So
 * ۴۰a۰۰ turns into 40a00 and then into 4000.
 */
const digits = [latinDigitsInput, allowCharacters(/[0-9]/)];
/** A copied key may have a space around it, which must not take the place of its end. */
const keyCharacters = [latinDigitsInput, allowCharacters(/[!-~]/)];

/** Pairs with another application on this phone, for a few minutes and only while this page is looked at. */
export function PairingScreen() {
  const hub = useAppState();
  const context = useViewContext();
  const pages = usePages();
  // Made in the initialiser so that redraws keep the same object; a new one would lose the typed
  // key and the running session.
  const [state] = useState(() => new PairingState(hub, context, pages));
  // `attach` returns its own undoing, which React runs when the page goes: the listeners are
  // removed and the session stops. Until it has run, the state declines offers and drops messages.
  useEffect(() => state.attach(), [state]);
  // `ready` is asked of the session rather than stored, so a change of it is seen here only when
  // the state notifies.
  const { active, message, ready } = useListenable(state);
  return (
    <div className={styles.page}>
      <AppBar title="اتصال محلی" />
      <div className={styles.rest}>
        <div className={styles.list}>
          <p className={styles.notice}>
            <Icon name="info" />
            فقط با برنامه‌ای که به آن اعتماد دارید متصل شوید. نشست روی همین دستگاه است و پس از پنج دقیقه، خروج
            از صفحه یا رفتن برنامه به پس‌زمینه قطع می‌شود.
          </p>
          {active ? <Session state={state} /> : <Beginning state={state} />}
          {ready && <Products state={state} />}
        </div>
      </div>
      {active && <Offers state={state} />}
      <div className={styles.foot}>
        <p className={styles.message} aria-live="polite">
          {message}
        </p>
      </div>
    </div>
  );
}

/**
 * Each part calls `useListenable` on this shared object, so it follows changes without further
 * props.
 */
interface Part {
  readonly state: PairingState;
}

function Beginning({ state }: Part) {
  const { hosting, allowSettings, key, port, status } = useListenable(state);
  // Used by the button and by submitting either text field, so all of them begin a session in the
  // same way.
  const start = () => {
    // Not awaited: a failed connection is caught inside `start` and comes back as `message`.
    void state.start();
    // `start` has run up to its first `await` by now. If the input was refused, `active` is still
    // false and the focus stays in the field to be corrected.
    if (state.active) dropFocus();
  };
  return (
    <>
      <SegmentedButton
        label="نقش این برنامه"
        segments={sides}
        value={hosting}
        onChange={(value) => {
          state.hosting = value;
        }}
      />
      {!hosting && (
        <TextField
          label="درگاه محلی"
          labelAbove
          placeholder="1024–65535"
          dir="ltr"
          inputMode="numeric"
          autoComplete="off"
          maxLength={5}
          formatters={digits}
          value={port}
          onChange={(text) => {
            // Kept as text while it is typed; the range 1024 to 65535 is checked only at the
            // start, so a half-typed 40 brings no complaint.
            state.port = text;
          }}
          onSubmit={start}
        />
      )}
      <TextField
        label="کلید موقت برنامهٔ مقابل"
        helper={
          <>
            کلید تازه با ۳۲ نویسه از <bdi dir="ltr">0–9</bdi> و <bdi dir="ltr">a–f</bdi>
          </>
        }
        // What stands in such a field is neither suggested nor learnt by any keyboard.
        type="password"
        dir="ltr"
        autoComplete="off"
        autoCapitalize="off"
        autoCorrect="off"
        spellCheck={false}
        maxLength={32}
        formatters={keyCharacters}
        value={key}
        onChange={(text) => {
          // The state empties this field itself when a valid start begins, so a key has to be
          // entered again even after a failed attempt.
          state.key = text;
        }}
        onSubmit={start}
      />
      <div className={styles.row}>
        <SwitchTile
          title="اجازهٔ پیشنهاد تنظیمات"
          subtitle="صدا، لرزش و کاهش حرکت فقط با تأیید جداگانهٔ شما تغییر می‌کنند."
          checked={allowSettings}
          onChange={(allow) => {
            // Holds for one session: the state turns it off again whenever a session closes.
            state.allowSettings = allow;
          }}
        />
      </div>
      <Button icon="link" wide onClick={start}>
        شروع نشست
      </Button>
      {status === 'closed' && (
        <p className={styles.note}>نشست بسته شد. برای اتصال دوباره از کلید تازه استفاده کنید.</p>
      )}
    </>
  );
}

/**
 * Shown only while the state is active, so `closed` and `off` do not arrive here, and the last
 * branch stands for any other step on the way to a connection. The port is shown while waiting
 * because the other application needs it to join.
 */
function Session({ state }: Part) {
  const { status, sessionPort } = useListenable(state);
  return (
    <>
      <h2 className={styles.status}>
        <span role="status">
          {status === 'waiting' ? (
            <>
              در انتظار اتصال روی درگاه <bdi dir="ltr">{sessionPort}</bdi>
            </>
          ) : status === 'connected' ? (
            'اتصال تأیید شد'
          ) : (
            'در حال برقراری اتصال…'
          )}
        </span>
      </h2>
      <Button variant="outlined" icon="link_off" wide onClick={() => state.stop()}>
        قطع اتصال
      </Button>
    </>
  );
}

/** What the other application wishes comes at any time: below the list, so that nothing moves under the finger. */
function Offers({ state }: Part) {
  // Both cards can stand together: a product offered first stays while a later setting waits for
  // its answer. The other way round, a product that comes during a waiting proposal is declined. A
  // newer product replaces the former one, and its id as `key` makes a fresh tile, so 43 does not
  // take over a press begun on 42.
  const { pendingOffer, offeredProduct } = useListenable(state);
  return (
    <>
      {pendingOffer && (
        // One proposal may follow another at once: the finger was on its way to the former.
        <div key={`${pendingOffer.key} ${pendingOffer.value}`} className={styles.foot}>
          <div className={styles.offer}>
            <p className={styles.question} role="alert">
              پیشنهاد برنامهٔ مقابل برای «{pairingSettings[pendingOffer.key].label}»
              <br />
              {pendingOffer.value ? 'فعال شود؟' : 'غیرفعال شود؟'}
            </p>
            <div className={styles.answers}>
              <Button variant="text" onClick={() => state.reply(false)}>
                رد درخواست
              </Button>
              <Button decisive onClick={() => state.reply(true)}>
                تأیید تغییر
              </Button>
            </div>
          </div>
        </div>
      )}
      {offeredProduct !== undefined && (
        <div key={offeredProduct} className={styles.foot}>
          <div className={styles.offer}>
            <div className={styles.row}>
              <ListTile
                decisive
                title={
                  <>
                    پیوند کالای <bdi dir="ltr">{offeredProduct}</bdi>
                  </>
                }
                subtitle="با باز کردن کالا، اتصال بسته می‌شود."
                trailing={<Icon name="open_in_new" />}
                onPress={() => state.open(offeredProduct)}
              />
            </div>
          </div>
        </div>
      )}
    </>
  );
}

function Products({ state }: Part) {
  // At most 40 products, in the order in which the hub met them. Their send buttons share one
  // label, so the product's name is given as the description that tells them apart. Sending leaves
  // the session open, and the message appears only if the session took the product.
  const products = useHub(sendableProducts);
  return (
    <>
      <Divider />
      <p className={styles.note}>برای فرستادن پیوند عمومی، کالا را انتخاب کنید.</p>
      <ul className={styles.products}>
        {products.map((product) => (
          <li key={product.id}>
            <ListTile
              title={<ZvProductName text={product.name} />}
              subtitle={product.sku && <bdi dir="ltr">{product.sku}</bdi>}
              trailing={
                <IconButton
                  icon="send"
                  label="ارسال پیوند کالا"
                  aria-description={product.name}
                  onClick={() => state.send(product)}
                />
              }
            />
          </li>
        ))}
      </ul>
    </>
  );
}
