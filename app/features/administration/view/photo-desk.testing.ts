import type { ToastPresenter } from '../../../design/toasts/toast-presenter.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import { Product } from '../../../domain/product.ts';
import type { AdminPhone, BackOffice } from '../back-office.testing.ts';
import { PhotoOwner } from '../photo-owner.ts';
import { type PhotoManagerInputs, PhotoManagerState } from './photo-manager-state.ts';

/** An administrator in front of the photos of the shop's first product, with what they are told. */
export class PhotoDesk {
  readonly state: PhotoManagerState;
  readonly toasts: string[] = [];
  /** The products whose photos were asked for anew. */
  readonly reloaded: number[] = [];
  mounted = true;

  private constructor(office: BackOffice, phone: AdminPhone, more: Partial<PhotoManagerInputs>) {
    const desk = this;
    const dialog: ViewContext = {
      get mounted() {
        return desk.mounted;
      },
      isCurrent: true,
      toasts: { add: ({ text }: { text: string }) => this.toasts.push(text) } as unknown as ToastPresenter,
      device: undefined,
    };
    const { sku = '' } = office.shop.catalog.product(office.product) ?? {};
    const inputs: PhotoManagerInputs = {
      controller: phone.auth,
      owner: PhotoOwner.from(new Product({ id: office.product, sku })) as PhotoOwner,
      productName: office.title,
      sessionIdentity: phone.auth.sessionIdentity ?? '',
      pictureKey: '',
      selectCurrent: false,
      onSaved: async (id) => void this.reloaded.push(id),
      ...more,
    };
    this.state = new PhotoManagerState(inputs, dialog);
  }

  static async open(
    office: BackOffice,
    phone: AdminPhone,
    more: Partial<PhotoManagerInputs> = {},
  ): Promise<PhotoDesk> {
    const desk = new PhotoDesk(office, phone, more);
    await desk.state.run();
    return desk;
  }

  /** The photos that can be chosen, in the shop's order. */
  get pictures(): readonly string[] {
    return [...(this.state.draft?.base.photos.keys() ?? [])];
  }

  /** Makes a photo the default of the role that is shown. */
  readonly choose = (at: number): void =>
    this.state.change(() => {
      const { panel, draft } = this.state;
      if (panel !== 'priority') draft?.choose(panel, this.pictures[at]);
    });

  readonly save = (): Promise<void> => {
    this.state.confirm(true);
    return this.state.run({ save: true });
  };
}
