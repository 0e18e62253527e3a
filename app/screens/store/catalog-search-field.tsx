/*
 * Ties a text field to the search object of the store and offers a read-only twin that opens the
 * search. Typed text goes into the search and comes back through useListenable, so the field shows
 * what the search holds, also when something else changed it. In return the field reports its
 * element, focus and composition, which the search needs to decide whether its text may be
 * replaced.
 */
import { useEffect, useRef } from 'react';
import { IconButton } from '../../toolkit/controls/icon-button.tsx';
import { TextField } from '../../toolkit/controls/text-field.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { useStore } from './store-context.tsx';

const hint = 'نام محصول، مدل یا کد کالا';
const field = { type: 'search', 'aria-label': hint, placeholder: hint, prefix: 'search' } as const;

/** Searches the products as the shopper types. */
export function CatalogSearchField() {
  const { search } = useStore();
  const text = useListenable(search, (shown) => shown.text);
  const input = useRef<HTMLInputElement>(null);
  // The search moves the focus through this element. CatalogSearch also makes up for a focus that
  // was asked for before the field existed, as soon as the element is set; the null on unmount
  // keeps it from holding a removed one.
  useEffect(() => {
    search.input = input.current;
    return () => {
      search.input = null;
    };
  }, [search]);
  // While an input method composes a letter, syncSearch leaves the text alone. The events bubble,
  // so the div around the field can listen for them.
  const compose = (isComposing: boolean) => () => {
    search.isComposing = isComposing;
  };
  const focus = (isFocused: boolean) => () => {
    search.isFocused = isFocused;
  };
  return (
    <div onCompositionStart={compose(true)} onCompositionEnd={compose(false)}>
      <TextField
        {...field}
        ref={input}
        enterKeyHint="search"
        value={text}
        onChange={(typed) => search.type(typed)}
        onFocus={focus(true)}
        onBlur={focus(false)}
        onSubmit={() => input.current?.blur()}
        suffix={
          text === '' ? (
            <ScanButton />
          ) : (
            <IconButton icon="close" label="پاک کردن جستجو" onClick={() => search.clear()} />
          )
        }
      />
    </div>
  );
}

/** Looks like the search field and leads to it. */
export function SearchEntrance() {
  const store = useStore();
  const open = () => store.openSearch();
  // The value stays empty and the field cannot be edited, so the change handler has nothing to do.
  // Tap and Enter both open the real search.
  return (
    <TextField
      {...field}
      readOnly
      inputMode="none"
      value=""
      onChange={() => undefined}
      onClick={open}
      onSubmit={open}
      suffix={<ScanButton />}
    />
  );
}

function ScanButton() {
  const store = useStore();
  return <IconButton icon="qr_code_scanner" label="اسکن کد QR کالا" onClick={() => void store.scan()} />;
}
