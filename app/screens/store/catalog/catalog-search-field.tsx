import { useEffect, useRef, useState } from 'react';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { TextField } from '../../../toolkit/controls/text-field.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useStore } from '../store-context.tsx';
import type { StoreScreenState } from '../store-screen-state.ts';

const hint = 'نام محصول، مدل یا کد کالا';
const field = { type: 'search', 'aria-label': hint, placeholder: hint, prefix: 'search' } as const;

/** Searches the products as the shopper types. */
export function CatalogSearchField() {
  const store = useStore();
  const { search } = store;
  const text = useListenable(search, (shown) => shown.text);
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    search.input = input.current;
    return () => {
      search.input = null;
    };
  }, [search]);
  const compose = (isComposing: boolean) => () => {
    search.isComposing = isComposing;
  };
  const focus = (isFocused: boolean) => () => {
    search.isFocused = isFocused;
  };
  const submit = () => {
    search.submit();
    input.current?.blur();
  };
  const [clearings, countClearings] = useState(0);
  const clear = () => {
    search.clear();
    input.current?.focus();
    countClearings(clearings + 1);
  };
  // One button with two tasks: the first letter need not wait for another one. After a clearing there is another
  // one, since the second tap of an impatient finger must not open the camera.
  const button =
    text === '' ? scanOf(store) : { icon: 'close' as const, label: 'پاک کردن جستجو', onClick: clear };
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
        onSubmit={submit}
        suffix={<IconButton key={clearings} {...button} />}
      />
    </div>
  );
}

/** Looks like the search field and leads to it. */
export function SearchEntrance() {
  const store = useStore();
  const input = useRef<HTMLInputElement>(null);
  return (
    <TextField
      {...field}
      ref={input}
      readOnly
      inputMode="none"
      value=""
      onChange={() => undefined}
      onClick={() => store.openSearch()}
      // While the application starts, a key waits as a tap does.
      onSubmit={() => input.current?.click()}
      suffix={<IconButton {...scanOf(store)} />}
    />
  );
}

function scanOf(store: StoreScreenState) {
  return { icon: 'qr_code_scanner', label: 'اسکن کد QR کالا', onClick: () => void store.scan() } as const;
}
