"""The model that tells beads from bare paper by their shape, whatever their colour and whether a code is on them."""
import numpy as np
import torch
from torch import nn
from torch.nn import functional

from cell import EMPTY, SIDE, CellNet, stretched, unpack
from trainer import HALF, Examples, save_onnx

# A bead taken for paper is lost; paper taken for a bead still has to have a bead's colour.
BEAD_COUNTS = 8


class BeadShapeNet(CellNet):
    """It looks at every cell of a chart, so it has a quarter of the cell models' work to do."""

    def __init__(self):
        super().__init__(widths=(16, 32, 64), summary=64)
        self.o = nn.Linear(64, 2)

    def forward(self, img):
        return self.o(self.look(img))


class BeadShape:
    file = 'cellcnn_beadv12.onnx'
    net = BeadShapeNet
    exporter = 'bead-shapes'
    judged = 12000
    pictures = True
    batch = 96

    def examples(self, seed):
        return Examples(self.exporter, seed, keep=60000, fresh=15)

    def loss(self, net, examples, random):
        cells, (kind, *_) = unpack(np.stack(examples.draw(random, self.batch)))
        if random.random() < 0.3:
            cells = cells[:, torch.from_numpy(random.permutation(3))]
        cells = stretched(cells, random, 0.2).contiguous(memory_format=torch.channels_last)
        with torch.autocast('cpu', dtype=torch.bfloat16, enabled=HALF):
            scores = net(cells).float()
        return functional.cross_entropy(scores, (kind == EMPTY).long(), torch.tensor([BEAD_COUNTS, 1.0]))

    def figures(self, net, records):
        """What the engine makes of them: it empties cells from 0.99 on, and fills those up to 0.25."""
        cells, (kind, *_) = unpack(np.stack(records))
        bare = torch.cat([net(some).softmax(1)[:, 1] for some in cells.split(512)])
        share = lambda hits, among: round(100 * hits[among].float().mean().item(), 2)
        return {
            'beads emptied': share(bare >= 0.99, kind != EMPTY), 'beads known': share(bare <= 0.25, kind != EMPTY),
            'paper emptied': share(bare >= 0.99, kind == EMPTY), 'paper taken for beads': share(bare <= 0.25, kind == EMPTY),
        }

    def save(self, net, path):
        save_onnx(net, torch.zeros(2, 3, SIDE, SIDE), path, input_names=['img'], output_names=['bead'],
                  dynamic_axes={'img': {0: 'cells'}, 'bead': {0: 'cells'}})
